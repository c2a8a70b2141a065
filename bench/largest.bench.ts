/**
 * Sends every request and action of the contract as large as it may be, as a member and as nobody, and names those that
 * take most of the processor. One thread answers everybody, so whatever takes long there holds all others up. New requests
 * join by being described in the contract.
 */
import { allActions, allRequests, usualMaxBodyBytes } from '#contract/define'
import type { Description, Descriptions } from '#shared/utils/validate'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { makeList } from './lists'
import type { Figure } from './measure'

/** What a search, a reader of dates or a regular expression may try again from each place. */
const repeated = [' ', '0', '<', '[[', '"', 'a@', '1,', '((', '\n', '**a', '/', 'é']
/**
 * Caps requests whose own `maxBodyBytes` is higher: at 2,000,000 the budget for the fields is
 * 1,800,000.
 */
const maxBytes = 2_000_000
const maxItems = 10_000
const shown = 10

/** These end what the others need. */
const isLast = (name: string) =>
  /^(POST auth\/logout|DELETE users\/me$|PUT users\/me\/password|DELETE_CURRENT_USER)/.test(name)

/**
 * Real values by field name, so that a number called `listId` points to the list made for this run
 * and the work goes further than a failed lookup.
 */
type KnownValues = Readonly<Record<string, unknown>>

/** `budget` is the length that all of it may have as JSON. */
function makeLargest(
  description: Description,
  name: string,
  text: string,
  budget: number,
  known: KnownValues,
): unknown {
  const type = [description.type ?? 'any'].flat()[0]
  const { items, fields, max = Number.POSITIVE_INFINITY } = description
  // A number without a known value is 1, whatever its `max`, as its size costs next to nothing.
  if (type === 'number') return known[name] ?? 1
  if (type === 'boolean') return true
  if (type === 'string') {
    if (/uuid$/i.test(name)) return known[name] ?? crypto.randomUUID()
    // The length as JSON counts, quotes and escapes included. With a budget of 30,000 and no
    // `max`, '0' takes 3 characters and is repeated 10,000 times. The final b breaks the run, so a
    // pattern that wants it to reach the end fails there and tries again.
    return `${text.repeat(Math.min(max, budget) / JSON.stringify(text).length)}b`.slice(0, max)
  }
  if (type === 'array') {
    // Without its plural s, `uuids` becomes `uuid`, so its items get random UUIDs, a new one at
    // each call.
    const make = () => (items ? makeLargest(items, name.replace(/s$/, ''), text, 30, known) : known.id)
    // One item is made to be measured, and 1 is added for its comma. Items of `1` with a budget of
    // 30,000 would give 15,000, which `maxItems` cuts to 10,000.
    const length = Math.min(max, maxItems, budget / (JSON.stringify(make() ?? null).length + 1))
    return Array.from({ length }, make)
  }
  if (type !== 'object' && type !== 'any') return undefined
  if (fields) return makeAll(fields, text, budget, known)
  return { [known.textKey as string]: text.repeat(budget / JSON.stringify(text).length) }
}
function makeAll(
  descriptions: Descriptions,
  text: string,
  budget: number,
  known: KnownValues,
): Record<string, unknown> {
  const all = Object.entries(descriptions)
  // Fields share the budget evenly, at each depth again: 30,000 among three fields is 10,000 for
  // each.
  return Object.fromEntries(
    all.map(([name, each]) => [name, makeLargest(each, name, text, budget / Math.max(1, all.length), known)]),
  )
}

/**
 * Covers the whole process, in which the server and these requests both run. Requests must
 * therefore be awaited one by one, or their times would mix.
 */
const readProcessorMs = () => {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}

export default async function largest(): Promise<Figure[]> {
  const server = await start({ port: 0, data: ':memory:' })
  const token = accounts(server.runtime).signInSample('mara')
  const { listId, key } = await makeList(server.runtime, [token], 1000)
  const known = { id: listId, listId, textKey: key }
  const taken = new Map<string, number>()
  console.error = () => {}

  async function send(name: string, method: string, path: string, body: unknown, from: string | undefined) {
    const text = method === 'GET' ? undefined : JSON.stringify(body)
    const before = readProcessorMs()
    const response = await fetch(`http://localhost:${server.port}/api/v1/${path}`, {
      method,
      redirect: 'manual',
      body: text,
      headers: { 'content-type': 'application/json', ...(from && { authorization: `Bearer ${from}` }) },
    })
    // The answer is read to its end, so that writing it counts too.
    await response.arrayBuffer()
    // Keeps the worst of all texts and callers under one name.
    taken.set(name, Math.max(taken.get(name) ?? 0, readProcessorMs() - before))
  }

  for (const text of repeated) {
    for (const [name, { query = {}, body, maxBodyBytes = usualMaxBodyBytes }] of allRequests()) {
      if (isLast(name)) continue
      const [method = '', path = ''] = name.split(' ')
      const asked = new URLSearchParams()
      for (const [key, value] of Object.entries(makeAll(query, text, 30_000, known)))
        if (value !== undefined) asked.append(key, typeof value === 'string' ? value : JSON.stringify(value))
      // Every parameter of the path becomes the list's id. Encoding lengthens the query, as 10,000
      // é become 60,000 characters, hence the cut.
      const address = `${path.replace(/:\w+/g, String(listId))}?${asked.toString().slice(0, 100_000)}`
      const content = body && makeAll(body, text, Math.min(maxBodyBytes, maxBytes) * 0.9, known)
      for (const from of [token, undefined]) await send(name, method, address, content ?? {}, from)
    }
    for (const [action, { identifiers, payload = {} }] of allActions()) {
      if (isLast(action)) continue
      const content = makeAll(payload, text, usualMaxBodyBytes * 0.9, known)
      const asked = { uuid: crypto.randomUUID(), action, identifiers: makeAll(identifiers, text, 100, known) }
      await send(action, 'POST', 'actions', { actions: [{ ...asked, payload: content }] }, token)
    }
  }
  await server.stop()
  const longest = [...taken].sort(([, one], [, other]) => other - one).slice(0, shown)
  return longest.map(([name, value], index) => ({ name: `largest${index + 1}Ms`, value, note: name }))
}
