/** What a list of 100,000 entries costs on the server, and for how long everybody else has to wait meanwhile. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { accounts } from '../server/accounts'
import { readElements } from '../server/elements/elements'
import { start } from '../server/server'
import { makeList } from './lists'
import { type Figure, time } from './measure'

/** The longest time in which the thread that takes all requests did nothing else. */
async function standstill(name: string, run: () => Promise<unknown>): Promise<Figure> {
  // The interval runs on the same thread as the server, so it can't tick while that thread is
  // busy. The longest gap between two ticks is the standstill: ticks at 1, 2 and 45 ms give 43.
  let [last, longest] = [performance.now(), 0]
  const pulse = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 1)
  const taken = await time(run, 1)
  // A standstill at the very end is noticed only by the tick after it, which must come before the
  // interval is cleared.
  await wait(5)
  clearInterval(pulse)
  return { name: `standstill-${name}-ms`, value: longest, note: `answered after ${taken.toFixed(0)} ms` }
}

export default async function serverLists(): Promise<Figure[]> {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  let server = await start({ port: 0, data })
  const token = accounts(server.runtime).signInSample()
  const small = await makeList(server.runtime, [token], 1000)
  const large = await makeList(server.runtime, [token], 100_000)
  const stage = readElements(server.runtime.database, large.listId).find(({ resourceRole }) => resourceRole === 'stage')

  // Starting again on the same directory keeps what is on the disk and drops what the old server
  // held in memory. The port may be another one afterwards, which is why `ask` reads `server.port`
  // at each call.
  async function forgetLists() {
    await server.stop()
    server = await start({ port: 0, data })
  }
  async function ask(method: string, path: string, body?: object) {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const response = await fetch(`http://localhost:${server.port}/api/v1/${path}`, {
      method,
      headers,
      body: JSON.stringify(body),
    })
    // A refused request would otherwise pass for a quick one.
    if (!response.ok) throw new Error(`${path} was answered with ${response.status}`)
    // Read to its end, so that the time covers the whole answer and not just its headers.
    return response.arrayBuffer()
  }
  // One counter for both lists. The path is built before the body, so the first call gives
  // `uuids[0]` the title "Title 1". The remainder leads back to the first entry after the last,
  // and the title is still a new one.
  let changed = 0
  const change = ({ listId, uuids, key }: typeof small) =>
    ask('PUT', `lists/${listId}/entries/${uuids[changed++ % uuids.length]}`, { [key]: `Title ${changed}` })
  const changeMany = (list: typeof small) =>
    time(async () => {
      for (let count = 0; count < 100; count++) await change(list)
    })
  const entries = `lists/${large.listId}/entries`
  const page = (skip: number, direction: string) =>
    ask('POST', `${entries}/filter`, { skip, limit: 100, orderBy: { elementId: large.title?.id, direction } })
  const createIn = ({ listId, key }: typeof small) => ask('POST', `lists/${listId}/entries`, { [key]: 'New' })
  const create = () => createIn(large)
  const createMany = (list: typeof small) =>
    time(async () => {
      for (let count = 0; count < 30; count++) await createIn(list)
    })

  const figures: Figure[] = []
  // Restarts once and then runs the steps in their written order, so each step finds what the ones
  // before it have left in memory. A step that has to be the first after a start needs a call of
  // its own.
  const measure = async (steps: Record<string, () => Promise<unknown>>) => {
    await forgetLists()
    for (const [name, run] of Object.entries(steps)) figures.push(await standstill(name, run))
  }
  await measure({ 'first-change': () => change(large) })
  await measure({ 'first-creation': create })
  await measure({ 'first-copy': () => ask('POST', `${entries}/sync`, {}) })
  await measure({
    'first-page': () => page(0, 'asc'),
    'new-order': () => page(0, 'desc'),
    'next-page': () => page(5000, 'asc'),
    board: () => ask('POST', `${entries}/filter/kanban`, { elementIdX: stage?.id }),
    statistics: () => ask('GET', `lists/${large.listId}/statistics`),
    search: () => ask('GET', 'entries/search?query=report'),
    'many-lists': () =>
      ask('POST', 'users/me/entries', { sources: [small, large].map(({ listId }) => ({ listId })), limit: 100 }),
    'creation-after-reading': create,
  })

  // The result is dropped, so that what only the first changes in the large list cost stays out of
  // `inLarge`. The creations below begin in the same way.
  await changeMany(large)
  const inSmall = await changeMany(small)
  const inLarge = await changeMany(large)
  await createMany(large)
  const createdInSmall = await createMany(small)
  const createdInLarge = await createMany(large)
  await server.stop()
  rmSync(data, { recursive: true })
  // The notes give the time for a single entry, 45 ms for 30 creations being 1.50 ms, while the
  // figures are ratios of whole rounds of equal size.
  const noteOfCreation = `${(createdInLarge / 30).toFixed(2)} ms against ${(createdInSmall / 30).toFixed(2)} ms in 1,000`
  const note = `${(inLarge / 100).toFixed(2)} ms against ${(inSmall / 100).toFixed(2)} ms in 1,000`
  return [
    { name: 'server-change-100000', value: inLarge / inSmall, note },
    { name: 'create-100000', value: createdInLarge / createdInSmall, note: noteOfCreation },
    ...figures,
  ]
}
