/** Sends what nobody should send to every request and action of the contract. New ones join by being described there. */
import { expect, test, vi } from 'vitest'
import { allActions, allRequests } from '#contract/define'
import { makeRandom } from '#shared/utils/random'
import type { Description, Descriptions } from '#shared/utils/validate'
import { openList } from '../lists/testing'

const roundsPerRequest = 4

/** Values that are wrong nearly everywhere, and some that look right. */
const odd: readonly unknown[] = [
  null,
  true,
  0,
  -1,
  1.5,
  2 ** 53,
  -(2 ** 60),
  '',
  ' ',
  'null',
  '__proto__',
  'constructor',
  "'; DROP TABLE lists; --",
  '%00',
  'a\0b',
  '\ud83d',
  '\n'.repeat(50),
  'x'.repeat(5000),
  '2031-02-30',
  '0100-01-01T00:00:00Z',
  [],
  [[]],
  [null],
  [{}],
  {},
  { uuid: 'constructor', id: {} },
  { AND: { TERMS: [{ elementId: {}, modus: {}, text: [] }] } },
  { type: 'doc', content: [{ type: 'text' }] },
  { length: 2 ** 32, toString: 1, valueOf: 1 },
]

function makeGenerator(seed: number, known: Readonly<Record<'numbers' | 'texts', readonly unknown[]>>) {
  const random = makeRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[random.below(values.length)] as T
  const list = <T>(make: () => T) => Array.from({ length: random.below(4) }, make)

  function make(description: Description): unknown {
    if (random.below(5) === 0) return pick(odd)
    const type = pick([description.type ?? 'any'].flat())
    const { items, fields, values } = description
    if (type === 'number') return pick(known.numbers)
    if (type === 'string') return pick(known.texts)
    if (type === 'boolean') return random.below(2) === 0
    if (type === 'array') return list(() => (items ? make(items) : pick(odd)))
    if (type === 'object' && fields) return makeAll(fields)
    if (type === 'object' && values) return Object.fromEntries(list(() => [String(pick(known.texts)), make(values)]))
    return type === 'null' ? null : type === 'absent' ? undefined : pick(odd)
  }
  const makeAll = (descriptions: Descriptions) =>
    Object.fromEntries(Object.entries(descriptions).map(([name, description]) => [name, make(description)]))
  const plain = odd.filter(value => typeof value !== 'object')
  return { make, makeAll, anyText: () => String(pick(random.below(3) ? [...known.texts, ...known.numbers] : plain)) }
}

async function openWorld() {
  const world = await openList()
  const { ask, list, listId, workspaceId, url, field } = world
  const me = await ask('GET auth/currentuser')
  const { uuid, id, shortId } = await ask('POST lists/:listAllId/entries', { uuid: crypto.randomUUID() }, list)
  const elements = await ask('GET lists/:listAllId/elements', list)
  const known = {
    numbers: [listId, workspaceId, me.id, me.organizationId, id, 1, 2, ...elements.map(element => element.id)],
    texts: [uuid, shortId, field('title').uuid, field('dueDate').uuid, me.uuid, crypto.randomUUID(), 'csv', 'name'],
  }
  const failures: string[] = []
  vi.spyOn(console, 'error').mockImplementation((...said) => void failures.push(said.join(' ').slice(0, 600)))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const headers = { authorization: `Bearer ${world.signInSample()}`, 'content-type': 'application/json' }
  async function send(method: string, path: string, body: unknown): Promise<number> {
    const asked = method === 'GET' ? undefined : JSON.stringify(body)
    const response = await fetch(`${url}/api/v1/${path}`, { method, headers, body: asked, redirect: 'manual' })
    await response.arrayBuffer()
    return response.status
  }
  return { known, send, failures }
}

/** These end what the others need: their turn would be the last. */
const isLast = (name: string) => /^(POST auth\/logout|DELETE users\/me$|PUT users\/me\/password)/.test(name)

test('no request of the contract makes the server stumble, whatever it holds', async () => {
  const { known, send, failures } = await openWorld()
  const { make, makeAll, anyText } = makeGenerator(11, known)
  const stumbled: string[] = []
  for (const [name, { query, body }] of allRequests().filter(([each]) => !isLast(each))) {
    const [method = '', path = ''] = name.split(' ')
    for (let round = 0; round < roundsPerRequest; round++) {
      const address = path.replace(/:\w+/g, () => encodeURIComponent(anyText().replace(/\p{Surrogate}/gu, '')) || '0')
      const asked = new URLSearchParams(
        Object.entries(makeAll(query ?? {})).flatMap(([key, value]) =>
          value === undefined ? [] : [[key, typeof value === 'string' ? value : JSON.stringify(value)]],
        ),
      )
      const status = await send(method, `${address}?${asked}`, body ? makeAll(body) : make({}))
      if (status >= 500) stumbled.push(`${name}: ${failures.at(-1)}`)
    }
  }
  expect([...new Set(stumbled)]).toEqual([])
})

test('no action of the contract makes the server stumble, whatever it holds', async () => {
  const { known, send, failures } = await openWorld()
  const { make, makeAll } = makeGenerator(12, known)
  const stumbled: string[] = []
  for (const [action, { identifiers, payload }] of allActions()) {
    for (let round = 0; round < roundsPerRequest; round++) {
      const asked = { uuid: `${action} ${round}`, action, identifiers: makeAll(identifiers) }
      const status = await send('POST', 'actions', {
        actions: [{ ...asked, payload: payload ? makeAll(payload) : make({}) }],
      })
      if (status >= 500) stumbled.push(`${action}: ${failures.at(-1)}`)
    }
  }
  expect([...new Set(stumbled)]).toEqual([])
})
