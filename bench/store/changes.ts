/** What one change costs in a long list, and what each of many costs that were made offline. */
import type { ListEntry } from '#contract/entries'
import { openServer, openStore } from '../../sdk/actions/testing'
import { entries } from '../entries'
import { type Figure, median } from '../measure'

const makeEntries = (count: number): ListEntry[] =>
  entries(count).map(({ id, title }, index) => ({
    uuid: id,
    id: index + 1,
    listId: 1,
    sortOrder: index + 1,
    displayString: title,
    title_text: title,
    stage_categories: [1],
    updated_at: '2031-01-01T00:00:00.000Z',
  }))

/** A store without connection, so that nothing else is going on. */
async function openOffline(count: number) {
  const listEntries = makeEntries(count)
  const here = await openStore({ server: openServer(listEntries) })
  here.server.cut(true)
  await here.look()
  let next = 0
  /** Renames so many entries, each another one, and answers with the milliseconds for each. */
  async function rename(changes: number): Promise<number> {
    const began = performance.now()
    for (let done = 0; done < changes; done++) {
      const { uuid } = listEntries[next++ % count] as ListEntry
      await here.dispatch({
        action: 'UPDATE_LIST_ENTRY',
        identifiers: { listId: 1, uuid },
        payload: { title_text: `Changed ${next}` },
      })
    }
    return (performance.now() - began) / changes
  }
  return { ...here, rename }
}

/** Milliseconds for each of so many changes, from the moment in which the connection is back. */
async function timeFlush(changes: number): Promise<number> {
  const { rename, server, look, whenIdle } = await openOffline(10_000)
  await rename(changes)
  server.cut(false)
  const began = performance.now()
  await look()
  await whenIdle()
  return (performance.now() - began) / changes
}

/** How many times as long each takes where there is much, measured in turn. */
async function compareCosts(name: string, much: () => Promise<number>, little: () => Promise<number>): Promise<Figure> {
  const times: [number, number][] = []
  for (let run = 0; run < 5; run++) times.push([await much(), await little()])
  const many = median(times.map(([value]) => value))
  const few = median(times.map(([, value]) => value))
  return { name, value: many / few, note: `${many.toFixed(2)} ms against ${few.toFixed(2)} ms a change` }
}

export default async function measureChanges(): Promise<Figure[]> {
  const long = await openOffline(100_000)
  const short = await openOffline(1000)
  await Promise.all([long.rename(100), short.rename(100)])
  return [
    await compareCosts(
      'change-100000',
      () => long.rename(100),
      () => short.rename(100),
    ),
    await compareCosts(
      'queue-500',
      () => timeFlush(500),
      () => timeFlush(50),
    ),
  ]
}
