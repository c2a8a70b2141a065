/** What the server works out when it shows an entry: names and pictures of people, and titles that a reader may see. */
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import { openDisk } from '../storage/testing'
import { openStore } from './testing'

/** Tasks that refer to customers, with people, a parent and comments. Jonas has a device with the tasks. */
async function openDay(restrictionsFor: (opened: Awaited<ReturnType<typeof openList>>) => object = () => ({})) {
  const opened = await openList()
  const { ask, workspaceId, list, field, addField, share, url } = opened
  const customers = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Customers' },
    { workspaceAllId: workspaceId },
  )
  const inCustomers = { listAllId: customers.id }
  const [name] = await ask('GET lists/:listAllId/elements', inCustomers)
  const miller = await ask(
    'POST lists/:listAllId/entries',
    { uuid: createUUID(), ...toValue(`${name?.uuid}_text`, 'Miller Ltd') },
    inCustomers,
  )
  const customer = await addField('References', { childListUUID: customers.uuid })
  const jonas = await share('jonas', 'listUser', restrictionsFor(opened))
  const makeTask = (title: string, more: object = {}) =>
    ask(
      'POST lists/:listAllId/entries',
      {
        uuid: createUUID(),
        ...toValue(`${field('title').uuid}_text`, title),
        ...more,
      },
      list,
    )
  const device = () => openStore({ url, token: jonas.token })
  const read = async (
    { inMemoryDb, optimisticState }: Awaited<ReturnType<typeof device>>,
    { id: listId } = { id: opened.listId },
  ) => {
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    const data = optimisticState.getData()
    const sorted = <R extends { uuid: string }>(records: Iterable<R>) =>
      Array.from(records).sort((a, b) => (a.uuid < b.uuid ? -1 : 1))
    return {
      entries: sorted(data.get('LIST_ENTRIES', { listId })?.values() ?? []) as ListEntry[],
      activities: sorted(Object.values(data.get('ACTIVITIES', { listId }) ?? {})),
      users: sorted(data.get('USERS', {}) ?? []),
      rules: Object.values(data.get('RECURRENCE_RULES', { listId }) ?? {}),
      senders: Object.values(data.get('NOTIFICATIONS', {}) ?? {}).map(({ id, senderFullname, senderImageLink }) => [
        id,
        senderFullname,
        senderImageLink,
      ]),
    }
  }
  const isKept =
    (store: Awaited<ReturnType<typeof device>>, { id: listId } = { id: opened.listId }) =>
    () =>
      store.inMemoryDb.isListAvailableOffline({ listId })
  return { ...opened, customers, inCustomers, customer, miller, jonas, makeTask, device, read, isKept }
}
const soon = { timeout: 60_000, interval: 50 }

test('a device that was open all day shows word for word what a new one does', async () => {
  const day = await openDay()
  const { ask, list, field, customer, inCustomers, miller, jonas, makeTask, device, read, isKept } = day
  const mara = await ask('GET auth/currentuser')
  const { id: entryId } = await makeTask('Write offer', {
    ...toValue(`${field('dueDate').uuid}_date`, '2131-03-05'),
    ...toValue(`${field('notes').uuid}_text`, 'Call them first'),
    ...toValue(`${field('assignments').uuid}_persons`, [mara.id, jonas.userId]),
    ...toValue(`${customer.uuid}_references`, [miller.uuid]),
  })
  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Who calls them?' }, list)
  const rule = { frequency: 'weekly', interval: 1, timezone: 'Europe/Berlin' }
  await ask(
    'POST lists/:listId/recurrence/rules',
    { elementId: field('dueDate').id, entryId: entryId as number, rule },
    { listId: day.listId },
  )
  const old = await device()
  await expect.poll(isKept(old), soon).toBe(true)
  await old.load('NOTIFICATIONS', 'load', {}, { limit: 10 })
  expect((await read(old)).entries[0]).toMatchObject({ created_by_displayname: mara.fullname })
  expect((await read(old)).senders).toContainEqual([expect.any(Number), mara.fullname, mara.imageLink])

  async function compare(expected: object): Promise<void> {
    const fresh = await device()
    await expect.poll(isKept(fresh), soon).toBe(true)
    await fresh.load('NOTIFICATIONS', 'load', {}, { limit: 10 })
    await fresh.synchronization.whenIdle()
    const shown = await read(fresh)
    expect([shown.entries[0], shown.activities.length > 0]).toMatchObject([expected, true])
    await vi.waitFor(async () => expect(await read(old)).toEqual(shown), soon)
    fresh.end()
  }

  await ask('PUT users/me/profile', { fullname: 'Mara Neumann', initials: 'MN' })
  await compare({ created_by_displayname: 'Mara Neumann' })
  const body = new FormData()
  const face = await sharp({ create: { width: 8, height: 8, channels: 3, background: '#0089d1' } })
    .png()
    .toBuffer()
  body.set('file', new File([face], 'me.png', { type: 'image/png' }))
  const headers = { authorization: `Bearer ${day.signInSample()}` }
  const { imageLink } = await (
    await fetch(`${day.url}/api/v1/users/me/image`, { method: 'POST', headers, body })
  ).json()
  await compare({ [`${field('assignments').uuid}_persons_sort`]: [{ imageLink, isImagePreferred: true }, {}] })
  const uuid = createUUID()
  const references = `${customer.uuid}_references_sort`
  await ask('POST lists/:listAllId/accesses', { uuid, userUUID: jonas.uuid, roleId: 'listUser' }, inCustomers)
  await compare({ [references]: [{ displayString: 'Miller Ltd' }] })
  await ask('DELETE lists/:listAllId', inCustomers)
  await compare({ [references]: [{ ACCESS_DENIED: true }] })
  await ask('PUT deprecated-lists/:listAllId/restore', inCustomers)
  await compare({ [references]: [{ displayString: 'Miller Ltd' }] })
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...inCustomers, accessAllId: uuid })
  await compare({ [references]: [{ ACCESS_DENIED: true }] })
  expect((await read(old)).rules).toHaveLength(1)
  // What repeats has no value for it from now on.
  await ask('DELETE lists/:listAllId/elements/:elementAllId', { ...list, elementAllId: field('notes').id })
  await compare({ displayString: 'Write offer' })
})

test('devices forget what they were told of a public list once it is closed, also one that was off meanwhile', async () => {
  const { ask, customer, inCustomers, miller, jonas, makeTask, url, read, isKept } = await openDay()
  await ask('PUT lists/:listAllId/publish', {}, inCustomers)
  await jonas.ask('POST users/me/subscriptions/lists/:listAllId', {}, inCustomers)
  await makeTask('Write offer', toValue(`${customer.uuid}_references`, [miller.uuid]))
  await ask('POST users/me/lists/:listAllId/activities', { uuid: createUUID(), message: 'Owes us' }, inCustomers)

  const open = (disk = openDisk()) => openStore({ url, token: jonas.token, disk })
  const [awake, asleep] = [await open(), await open()]
  const look = async (store: typeof awake) => {
    const notices = Object.values(store.inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {})
    return [
      notices.flatMap(({ activityMessage }) => activityMessage ?? []),
      (await read(store)).entries[0]?.[`${customer.uuid}_references_sort`],
    ]
  }
  for (const store of [awake, asleep]) {
    await expect.poll(isKept(store), soon).toBe(true)
    await store.load('NOTIFICATIONS', 'load', {}, { limit: 10 })
    await store.synchronization.whenIdle()
    expect(await look(store)).toMatchObject([['Owes us'], [{ displayString: 'Miller Ltd' }]])
  }
  asleep.end()
  await ask('PUT lists/:listAllId/unpublish', inCustomers)
  for (const store of [awake, await open(asleep.disk)])
    await expect.poll(() => look(store), soon).toMatchObject([[], [{ ACCESS_DENIED: true }]])
})

test('a device that is open forgets the name of whoever deletes their account', async () => {
  const { list, share, device, read, isKept } = await openDay()
  const kenji = await share('kenji', 'listUser')
  await kenji.ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list)
  const store = await device()
  await expect.poll(isKept(store), soon).toBe(true)
  const nameAuthor = async () => (await read(store)).entries[0]?.created_by_displayname
  expect(await nameAuthor()).toBe('Kenji Sato')
  expect(await kenji.ask('DELETE users/me', { password: '' })).toBeUndefined()
  await expect.poll(nameAuthor, soon).toBe('Deleted user')
})

test('titles that came while their list was out of sight for a moment are asked for again', async () => {
  const { ask, list, field, customer, inCustomers, miller, jonas, makeTask, device, read, isKept } = await openDay()
  const grant = () =>
    ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' }, inCustomers)
  const { accesses } = await grant().then(() => ask('GET lists/:listAllId/accesses', inCustomers))
  const accessAllId = accesses.find(({ userId }) => userId === jonas.userId)?.uuid as string
  const task = await makeTask('Write offer', toValue(`${customer.uuid}_references`, [miller.uuid]))
  const store = await device()
  await expect.poll(isKept(store), soon).toBe(true)
  await store.synchronization.whenIdle()
  const titles = async () =>
    (await read(store)).entries[0]?.[`${customer.uuid}_references_sort`]?.map(({ displayString }) => displayString)
  expect(await titles()).toEqual(['Miller Ltd'])

  const { fetch } = globalThis
  let isOver = false
  let moment: Promise<Response> | undefined
  async function passOutOfSight(...asked: Parameters<typeof fetch>): Promise<Response> {
    await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...inCustomers, accessAllId })
    const answer = await fetch(...asked)
    await grant()
    isOver = true
    return answer
  }
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const address = String(asked[0])
    if (address.includes(`${list.listAllId}/entries/sync`) && !moment) {
      moment = passOutOfSight(...asked)
      return moment
    }
    // Nobody on this device notices.
    if (address.includes('updated-at') && !isOver) await moment
    return fetch(...asked)
  })
  const change = toValue(`${field('title').uuid}_text`, 'Write a better offer')
  await ask('PUT lists/:listAllId/entries/:entryAllId', change, { ...list, entryAllId: task.uuid })
  await vi.waitFor(async () => {
    expect(isOver).toBe(true)
    expect((await read(store)).entries[0]?.displayString).toBe('Write a better offer')
    expect(await titles()).toEqual(['Miller Ltd'])
  }, soon)
  vi.unstubAllGlobals()
  store.end()
})

test('a subtask that somebody may see from now on has its title in its parent, until it leaves their sight', async () => {
  const { ask, list, field, makeTask, device, read, isKept } = await openDay(({ field }) => {
    const term = { elementId: field('notes').id, text: 'for all', modus: 'contains' }
    return { entryRestrictions: { filter: { AND: { TERMS: [term] } } } }
  })
  const subentries = (await ask('GET lists/:listAllId/elements', list)).find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
  )
  const notes = (text: string) => toValue(`${field('notes').uuid}_text`, text)
  const parent = await makeTask('Fair', notes('for all'))
  const child = await makeTask('Stand')
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${subentries?.uuid}_references`, [child.uuid]), {
    ...list,
    entryAllId: parent.uuid,
  })
  const old = await device()
  await expect.poll(isKept(old), soon).toBe(true)
  const titlesInParent = async () => {
    const { entries } = await read(old)
    return (entries.find(({ uuid }) => uuid === parent.uuid)?.[`${subentries?.uuid}_references_sort`] ?? []).map(
      ({ displayString }) => displayString,
    )
  }
  expect(await titlesInParent()).toEqual([undefined])
  for (const [text, title] of [
    ['for all', 'Stand'],
    ['for us', undefined],
  ] as const) {
    await ask('PUT lists/:listAllId/entries/:entryAllId', notes(text), { ...list, entryAllId: child.uuid })
    await expect.poll(titlesInParent, soon).toEqual([title])
    const fresh = await device()
    await expect.poll(isKept(fresh), soon).toBe(true)
    expect((await read(old)).entries).toEqual((await read(fresh)).entries)
    fresh.end()
  }
})

test('tasks and customers that move to other lists and back stand where a new device has them', async () => {
  const { ask, workspaceId, list, listId, field, customers, customer, miller, ...day } = await openDay()
  const { jonas, makeTask, device, read, isKept } = day
  const later = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Later', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  for (const listAllId of [later.id, customers.id])
    await ask(
      'POST lists/:listAllId/accesses',
      { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' },
      { listAllId },
    )
  const subentries = (await ask('GET lists/:listAllId/elements', list)).find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
  )
  const stand = await makeTask('Stand')
  const fair = await makeTask('Fair', {
    ...toValue(`${subentries?.uuid}_references`, [stand.uuid]),
    ...toValue(`${customer.uuid}_references`, [miller.uuid]),
    ...toValue(`${field('assignments').uuid}_persons`, [jonas.userId]),
  })
  await makeTask('Offer', toValue(`${customer.uuid}_references`, [miller.uuid]))
  await ask(
    'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
    { uuid: createUUID(), message: 'Which hall?' },
    { ...list, entryAllId: fair.uuid },
  )
  const places = [{ id: listId }, later, customers]
  const readAll = async (store: Awaited<ReturnType<typeof device>>) => {
    for (const place of places) await expect.poll(isKept(store, place), soon).toBe(true)
    return Promise.all(
      places.map(async place => {
        const { entries, activities } = await read(store, place)
        // The archive is asked of the server: no copy has all of it.
        return { entries: entries.filter(({ deprecated_at }) => !deprecated_at), activities }
      }),
    )
  }
  const old = await device()
  await readAll(old)

  async function move(from: number, uuid: string, to: number): Promise<string[][]> {
    const [own, others] = await Promise.all(
      [from, to].map(listAllId => ask('GET lists/:listAllId/elements', { listAllId })),
    )
    const suggestionsMap = Object.fromEntries(
      (own ?? []).flatMap(({ uuid, elementcategory, resourceRole }) => {
        const other = others?.find(
          each => each.elementcategory === elementcategory && each.resourceRole === resourceRole,
        )
        return other ? [[uuid, other.uuid]] : []
      }),
    )
    await ask(
      'PUT lists/:listAllId/entries-bulk/move',
      { listEntryUuids: [uuid], targetListId: to, deprecateSourceEntries: true, suggestionsMap },
      { listAllId: from },
    )
    const fresh = await device()
    await readAll(fresh)
    await fresh.synchronization.whenIdle()
    const shown = await readAll(fresh)
    await vi.waitFor(async () => expect(await readAll(old)).toEqual(shown), soon)
    fresh.end()
    return shown.map(({ entries, activities }) => [
      ...entries.map(({ displayString }) => displayString ?? '').sort(),
      ...activities.flatMap(({ message, listEntryDeprecated_at }) => (listEntryDeprecated_at ? [] : (message ?? []))),
    ])
  }
  expect(await move(listId, fair.uuid, later.id)).toEqual([['Offer'], ['Fair', 'Stand', 'Which hall?'], ['Miller Ltd']])
  const moved = (await read(old, later)).entries.find(({ displayString }) => displayString === 'Fair')
  expect(await move(later.id, moved?.uuid ?? '', listId)).toEqual([
    ['Fair', 'Offer', 'Stand', 'Which hall?'],
    [],
    ['Miller Ltd'],
  ])
  expect(await move(customers.id, miller.uuid, later.id)).toEqual([
    ['Fair', 'Offer', 'Stand', 'Which hall?'],
    ['Miller Ltd'],
    [],
  ])
})
