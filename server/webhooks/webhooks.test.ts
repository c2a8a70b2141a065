import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Webhook, WebhookMessage } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openStore } from '../../sdk/sync/testing'
import { openSite } from '../links/testing'
import { openList } from '../lists/testing'
import { startServer } from '../testing'
import { courier } from './courier.service'

/** `statuses`: what the receiver answers first. */
async function open(statuses: number[] = []) {
  const heard: WebhookMessage[] = []
  const site = await openSite(({ body }, response) => {
    heard.push(JSON.parse(body))
    response.writeHead(statuses.shift() ?? 200).end()
  })
  const server = await openList()
  const { ask, list, listId, field } = server
  return {
    ...server,
    site,
    heard,
    hook: (triggerType: number, more = {}, asking = ask) =>
      asking('POST webhooks', { listId, provider: 'chat', url: site, triggerType, ...more }),
    add: (title: string, values = {}) =>
      ask('POST lists/:listAllId/entries', { ...toValue(`${field('title').uuid}_text`, title), ...values }, list),
    textsOf: ({ id }: { id: number }) => heard.filter(({ webhookId }) => webhookId === id).map(({ text }) => text),
  }
}

test('each trigger tells its own, and nothing of what was taken back', async () => {
  const { hook, add, ask, list, listId, field, heard, textsOf, share } = await open()
  const jonas = await share('jonas', 'listAdmin')
  const hooks = [
    await hook(triggerTypes.NEW_ENTRIES, { locale: 'de' }),
    await hook(triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT, { elementId: field('assignments').id }),
    await hook(triggerTypes.NEW_ACTIVITIES_WITH_FILTER_COMMENTS),
    await hook(triggerTypes.NEW_NOTIFICATIONS, {}, jonas.ask),
    await hook(triggerTypes.NEW_ACTIVITIES_WITH_FILTER_SYSTEM_MESSAGES),
    await hook(triggerTypes.NEW_ACTIVITIES),
  ]
  const create = (listId: number) => ({
    uuid: createUUID(),
    action: 'CREATE_LIST_ENTRY',
    identifiers: { listId, uuid: createUUID() },
    payload: {},
  })
  await ask('POST actions', { actions: [create(listId), create(999)] })
  const entry = { ...list, entryAllId: (await add('Milk')).uuid }
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${field('title').uuid}_text`, 'Tea'), entry)
  await ask(
    'PUT lists/:listAllId/entries/:entryAllId',
    toValue(`${field('assignments').uuid}_persons`, [jonas.userId]),
    entry,
  )
  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Green?' }, list)

  const activities = ['Milk', 'Tea', 'Tea'].map(title => `New activities in Tasks: ${title}`)
  await expect
    .poll(() => hooks.map(textsOf))
    .toEqual([
      ['Neu in Tasks: Milk'],
      ['Changed in Tasks: Tea'],
      ['New comments in Tasks: Green?'],
      ['New notifications from Tasks: Tea', 'New notifications from Tasks'],
      activities,
      [...activities, 'New activities in Tasks: Green?'],
    ])
  expect(JSON.stringify(heard)).not.toContain('mara@example.org')
})

test('a webhook tells what its maker sees now', async () => {
  const { hook, add, ask, list, field, heard, share, textsOf } = await open()
  const jonas = await share('jonas', 'listAdmin')
  const access = { ...list, accessAllId: jonas.accessUuid }
  const entries = await hook(triggerTypes.NEW_ENTRIES, {}, jonas.ask)
  const activities = await hook(triggerTypes.NEW_ACTIVITIES, {}, jonas.ask)
  const own = {
    AND: { TERMS: [{ elementId: field('assignments').id, filterPersons: [jonas.userId], modus: 'contains' }] },
  }
  const elementRestrictions = { mode: 'allowList', elementIds: [field('title').id, field('assignments').id] }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { roleId: 'listUser', entryRestrictions: { filter: own }, elementRestrictions },
    access,
  )
  const his = {
    ...toValue(`${field('assignments').uuid}_persons`, [jonas.userId]),
    ...toValue(`${field('dueDate').uuid}_date`, '2031-03-02'),
  }
  await add('Secret')
  await add('Milk', his)
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', access)
  const last = await hook(triggerTypes.NEW_ENTRIES)
  await add('Later', his)

  await expect.poll(() => [entries, activities, last].every(each => textsOf(each).length)).toBe(true)
  expect(textsOf(entries)).toEqual(['New in Tasks: Milk'])
  expect(JSON.stringify(heard.filter(({ webhookId }) => webhookId !== last.id))).not.toMatch(/Secret|Later|2031-03-02/)
})

test('a message is posted again before the next, and a receiver that is gone ends its webhook', async () => {
  const { hook, add, ask, list, heard } = await open([503, 200, 410])
  await hook(triggerTypes.NEW_ENTRIES)
  for (const title of ['Milk', 'Tea', 'Jam']) await add(title)
  await expect.poll(() => ask('GET lists/:listAllId/webhooks', list)).toEqual([])
  expect(heard.map(({ entries }) => entries?.[0]?.displayString)).toEqual(['Milk', 'Milk', 'Tea'])
  expect(heard[1]).toEqual(heard[0])
})

test('a receiver may be away for two days, and whoever looks at the webhook sees since when', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void told.mockRestore())
  let isAway = true
  let asked = 0
  const heard: string[] = []
  const site = await openSite(({ body }, response) => {
    asked++
    if (!isAway) heard.push(JSON.parse(body).entries[0].displayString)
    response.writeHead(isAway ? 503 : 200).end()
  })
  const { ask, list, listId, field, runtime } = await openList()
  const findFailing = async () => ((await ask('GET lists/:listAllId/webhooks', list)) as Webhook[])[0]?.failing_at
  await ask('POST webhooks', { listId, provider: 'chat', url: `${site}/secret`, triggerType: triggerTypes.NEW_ENTRIES })
  for (const title of ['Milk', 'Tea'])
    await ask('POST lists/:listAllId/entries', toValue(`${field('title').uuid}_text`, title), list)
  vi.useFakeTimers({ toFake: ['Date'] })
  for (let hour = 1; hour <= 48; hour++) {
    const before = asked
    vi.advanceTimersByTime(3_600_000)
    courier(runtime).wake()
    await expect.poll(() => asked, { message: `hour ${hour}` }).toBeGreaterThan(before)
  }
  expect(await findFailing()).toEqual(expect.any(String))
  isAway = false
  courier(runtime).retry()
  await expect.poll(() => heard).toEqual(['Milk', 'Tea'])
  await expect.poll(findFailing).toBeNull()
  expect(told.mock.calls).toEqual([
    [expect.stringMatching(/^127.0.0.1 takes no messages of webhook \d+: it answers 503$/)],
  ])
})

test('what waits for a receiver in trouble when the server stops leaves with its next start', async () => {
  const heard: string[] = []
  let status = 503
  const site = await openSite(({ body }, response) => {
    heard.push((JSON.parse(body) as WebhookMessage).entries?.[0]?.displayString as string)
    response.writeHead(status).end()
  })
  const data = await mkdtemp(join(tmpdir(), 'tavrik-webhooks-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const { ask, list, listId, field, stop } = await openList({ data })
  await ask('POST webhooks', { listId, provider: 'chat', url: site, triggerType: triggerTypes.NEW_ENTRIES })
  for (const title of ['Milk', 'Tea'])
    await ask('POST lists/:listAllId/entries', toValue(`${field('title').uuid}_text`, title), list)
  await expect.poll(() => heard).toEqual(['Milk'])
  await stop()
  status = 200
  await startServer({ data })
  await expect.poll(() => heard).toEqual(['Milk', 'Milk', 'Tea'])
})

test('administrators make webhooks, members see that they are there, and only the maker knows and ends one', async () => {
  const { url, signInSample, site, hook, listId, list, share } = await open()
  const { command, end } = await openStore({ url, token: signInSample() })
  onTestFinished(end)
  const { id: webhookId } = await command('createThirdPartyWebhook', {
    listId,
    provider: 'chat',
    triggerType: 0,
    url: site,
    locale: 'de',
  })
  const member = await share('jonas', 'listUser')
  const stranger = await share('amira')
  const refused = [
    await hook(0, {}, member.ask),
    await member.ask('GET webhooks/:webhookId', { webhookId }),
    await member.ask('DELETE webhooks/:webhookId', { webhookId }),
    await stranger.ask('GET lists/:listAllId/webhooks', list),
  ]
  expect(refused).toMatchObject([403, 403, 403, 404].map(statusCode => ({ error: { statusCode } })))
  const { url: address, ...shown } = await command('getThirdPartyWebhook', { webhookId })
  expect([address, await member.ask('GET lists/:listAllId/webhooks', list)]).toEqual([site, [shown]])
  await command('deleteThirdPartyWebhook', { webhookId })
  expect(await command('getWebhooksForList', { listId })).toEqual([])
})
