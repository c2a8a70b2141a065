/**
 * Every request of the contract names what somebody else owns, in its address and in its body. Whoever has no part in it
 * changes nothing, and is told nothing of it. What a body needs is guessed from its description, so new requests are
 * tried by themselves.
 */
import { expect, test, vi } from 'vitest'
import { allRequests, type RequestDescription } from '#contract/define'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import type { Description, Descriptions } from '#shared/utils/validate'
import { viewTypes } from '#shared/views/view-types'
import type { Database } from '../runtime'
import { startServer } from '../testing'

/** Those end the actor's own session, or ask services outside. */
const isLeftOut = (name: string) =>
  /^(POST auth\/logout|DELETE users\/me$|GET ical|GET imports|\w+ links)|import\/(asana|mstodo|trello)/.test(name)

/** By what a value is called: the table in which the owner has such a record. The first that fits counts. */
const tables: readonly (readonly [RegExp, string])[] = [
  [/organization/i, 'organizations'],
  [/user(?!view)/i, 'users'],
  [/workspace/i, 'workspaces'],
  [/access/i, 'accesses'],
  [/automation/i, 'automations'],
  [/group|^id$/i, 'groups'],
  [/file/i, 'files'],
  [/activity|parentUUID/i, 'activities'],
  [/view/i, 'listViews'],
  [/filter/i, 'listFilters'],
  [/webhook/i, 'webhooks'],
  [/client/i, 'oauthClients'],
  [/tag/i, 'userTags'],
  [/element/i, 'elements'],
  [/entr|anchor|parent/i, 'entries'],
  [/list|sort/i, 'lists'],
  [/^uuid$/, 'reminders'],
]
const guesses = {
  number: [1, 0, 20, elementcategoriesByName.Textfield.id, viewTypes.FORM, viewTypes.USER_ALL],
  string: ['secret', 'asc', 'base', 'json', 'readOnlyListUser', '2030-01-01T00:00:00.000Z', 'https://example.org/a'],
} as const

/** What nobody could guess by the kind of value. */
const usual: Readonly<Record<string, unknown>> = {
  exportFormat: 'json',
  appType: 'base',
  targetAppType: 'base',
  bulkAction: 'set',
  email: 'somebody@example.org',
  colorHex: '#ffffff',
  orderBy: [],
  groupBy: [],
  files: [],
}
/** For bodies of which the contract names no fields: a record of any kind, or several. */
const makeAnyBody = (path: string) => {
  const one = {
    uuid: createUUID(),
    name: 'secret',
    resourceType: 'taskList',
    elementcategory: elementcategoriesByName.Textfield.id,
  }
  return /(-bulk|elements|tags)$/.test(path) ? [path.includes('subentries') ? { entry: one } : one] : one
}

type Row = { id: number; uuid?: string; listId?: number; workspaceId?: number; organizationId?: number }
const readRows = (database: Database) =>
  new Map(
    tables.flatMap(([, table]) =>
      (database.prepare(`SELECT * FROM ${table}`).all() as unknown as Row[]).map(
        row => [`${table} ${row.id}`, row] as const,
      ),
    ),
  )

function makeGuesser(owned: ReadonlyMap<string, Row>) {
  const find = (name: string): Row | undefined => {
    const [, table] = tables.find(([pattern]) => pattern.test(name)) ?? []
    return [...owned].find(([key]) => key.startsWith(`${table} `))?.[1]
  }
  const guess = (name: string, description: Description): unknown => {
    const types: readonly string[] = [description.type ?? 'any'].flat()
    if (name in usual) return usual[name]
    const fits = (value: unknown) =>
      (description.customCheck as ((value: unknown) => unknown) | undefined)?.(value) !== false
    const record = find(name)
    if (types.includes('absent') && !record) return undefined
    const options: unknown[] = [
      ...(types.includes('string') ? [record?.uuid, createUUID(), ...guesses.string] : []),
      ...(types.includes('number') ? [record?.id, ...guesses.number] : []),
      ...(types.includes('boolean') ? [false, true] : []),
      ...(types.includes('array') ? [[guess(name.replace(/s$/, ''), description.items ?? {})], []] : []),
      ...(types.includes('object') ? [description.fields ? guessAll(description.fields) : {}] : []),
      ...(types.includes('null') ? [null] : []),
    ]
    return options.find(value => value !== undefined && fits(value))
  }
  const guessAll = (descriptions: Descriptions): Record<string, unknown> =>
    Object.fromEntries(Object.entries(descriptions).map(([name, description]) => [name, guess(name, description)]))

  return ([name, { query, body, isUpload }]: readonly [string, RequestDescription]) => {
    const [method = '', path = ''] = name.split(' ')
    const fillIn = (findId: (id: string | number) => string | number) =>
      path.replace(/:(\w+)/g, (_, part: string) => {
        if (part in usual) return String(usual[part])
        const record = find(part)
        const id = /uuid|access|view|filter|entry/i.test(part) ? record?.uuid : record?.id
        return String(id ? findId(id) : /uuid/i.test(part) ? createUUID() : 1)
      })
    const asked = new URLSearchParams(
      Object.entries(guessAll(query ?? {})).flatMap(([key, value]) =>
        value === undefined ? [] : [[key, typeof value === 'string' ? value : JSON.stringify(value)]],
      ),
    )
    const form = new FormData()
    form.append('file', new File(['text'], 'text.txt', { type: 'text/plain' }))
    const given = isUpload ? form : JSON.stringify(body ? guessAll(body) : makeAnyBody(path))
    return {
      method,
      path: `${fillIn(id => id)}?${asked}`,
      pathOfNothing: `${fillIn(id => (typeof id === 'number' ? 987654321 : createUUID()))}?${asked}`,
      body: method === 'GET' ? undefined : given,
    }
  }
}

test('whoever has no part in something neither changes it nor hears of it, by any request', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { runtime, signIn, signInSample, url } = await startServer({ isBehindProxy: true })
  const { database } = runtime
  const strangers = { guest: '', stranger: signInSample('kenji') }
  const before = readRows(database)

  const token = signInSample('chiara')
  const ask = signIn(token)
  const { organizationId = 0 } = await ask('GET auth/currentuser')
  const { id: workspaceId } = await ask('POST workspaces', { name: 'for-us-alone' })
  const { id: listId } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'for-us-alone', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const list = { listAllId: listId }
  const [title] = await ask('GET lists/:listAllId/elements', list)
  const values = toValue(`${title?.uuid as string}_text`, 'for-us-alone')
  const entry = await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, list)
  await ask('POST users/me/lists/:listAllId/activities', { message: 'for-us-alone' }, list)
  await ask('POST lists/:listAllId/views', { uuid: createUUID(), name: 'for-us-alone', type: viewTypes.TABLE }, list)
  await ask('POST users/me/lists/:listAllId/filters', { uuid: createUUID(), name: 'for-us-alone' } as never, list)
  await ask(
    'POST organizations/:organizationId/groups',
    { uuid: createUUID(), name: 'for-us-alone' },
    { organizationId },
  )
  const trigger = whenCreatedIn(listId)
  const rule = { name: 'for-us-alone', active: false, trigger, actions: [archive()] }
  const ruleAddress = { organizationId, automationUUID: createUUID() }
  await ask('POST organizations/:organizationId/automations/:automationUUID', rule, ruleAddress)
  await ask('POST users/me/tags', { name: 'for-us-alone', colorHex: '#ffffff' })
  await ask('POST oauth/clients', { clientName: 'for-us-alone', redirectUri: 'https://example.org/a', isPublic: false })
  const reminder = { listId, entryId: entry.id as number, alarmDate: '2090-01-01T00:00:00.000Z' }
  await ask('POST reminders/:uuid', reminder, { uuid: createUUID() })
  const form = new FormData()
  form.append('file', new File(['for-us-alone'], 'for-us-alone.txt', { type: 'text/plain' }))
  await fetch(`${url}/api/v1/lists/${listId}/files`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body: form,
  })
  // The last: what it is told of would change it.
  await ask('POST webhooks', { listId, provider: 'custom', triggerType: 1, url: 'https://example.org/for-us-alone' })

  const owned = new Map([...readRows(database)].filter(([key]) => !before.has(key)))
  const missing = tables
    .map(([, table]) => table)
    .filter(table => ![...owned.keys()].some(key => key.startsWith(`${table} `)))
  expect(missing).toEqual([])
  const guessRequest = makeGuesser(owned)

  const isInside = (row: Row) =>
    row.listId === listId || row.workspaceId === workspaceId || row.organizationId === organizationId
  const found: string[] = []
  let count = 0
  for (const [who, bearer] of Object.entries(strangers))
    for (const request of allRequests().filter(([name]) => !isLeftOut(name))) {
      const { method, path, pathOfNothing, body } = guessRequest(request)
      const sendTo = async (address: string) => {
        const headers = {
          ...(typeof body === 'string' && { 'content-type': 'application/json' }),
          ...(bearer && { authorization: `Bearer ${bearer}` }),
          // Else strangers would soon be told to wait.
          'x-forwarded-for': `10.0.${count >> 8}.${count++ & 255}`,
        }
        const send = () => fetch(`${url}/api/v1/${address}`, { method, headers, body, redirect: 'manual' })
        // The server may close a connection that rests at the moment when it is used.
        const response = await send().catch(send)
        return { response, answer: await response.text() }
      }
      const { response, answer } = await sendTo(path)
      // By what was refused nobody learns that it exists. People can be found by their ids.
      const nothing =
        path === pathOfNothing || /:user|:assignedToUser/.test(request[0]) ? undefined : await sendTo(pathOfNothing)
      if (nothing && nothing.response.status !== response.status)
        found.push(
          `${who}: ${request[0]} answers ${response.status}, and ${nothing.response.status} where there is nothing`,
        )
      const now = readRows(database)
      const changed = [...owned].flatMap(([key, row]) =>
        JSON.stringify(now.get(key)) === JSON.stringify(row) ? [] : key,
      )
      const added = [...now].flatMap(([key, row]) => (isInside(row) && !owned.has(key) ? key : []))
      if (process.env.RIGHTS_LOG) console.info('RR', response.status, who, request[0], answer.slice(0, 160))
      if (response.status >= 500 || answer.includes('for-us-alone') || changed.length || added.length)
        found.push(`${who}: ${response.status} ${request[0]} ${[...changed, ...added]} ${answer.slice(0, 200)}`)
      for (const key of [...changed, ...added]) owned.set(key, now.get(key) as Row)
    }
  expect(found).toEqual([])
}, 600_000)
