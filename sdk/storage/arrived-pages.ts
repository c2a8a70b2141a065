/**
 * Changed entries of a list that came in several pages. They wait on the device until the last one is there, and enter the
 * list together: laying each page into its buckets would write nearly all of them anew every time.
 */
import type { ListEntry } from '#contract/entries'
import type { Watermark } from '#contract/synchronization'
import type { OfflineDatabase, Write } from './offline-database'

export interface ArrivedPage {
  /** When the copy was begun to which they belong. One that has taken its place begins with its own. */
  created_at: string | undefined
  listEntries: readonly ListEntry[]
  /** Where the next page begins. */
  nextWatermark: Watermark
}

export interface ArrivedPages {
  /** Those that wait, in their order. */
  read(list: { listId: number }): Promise<ArrivedPage[]>
  add(place: { listId: number; page: number }, arrived: ArrivedPage): Promise<void>
  clear(list: { listId: number }): Promise<void>
}

export function makeArrivedPages(database: Pick<OfflineDatabase, 'get'>, write: (writes: Write[]) => Promise<void>): ArrivedPages {
  const store = 'arrivedEntries'
  return {
    async read({ listId }) {
      const pages: ArrivedPage[] = []
      // One at a time, since unpacking each holds up the thread.
      for (;;) {
        const page = (await database.get(store, [listId, pages.length])) as ArrivedPage | undefined
        if (!page) return pages
        pages.push(page)
      }
    },
    add: ({ listId, page }, arrived) => write([{ store, key: [listId, page], value: arrived }]),
    clear: ({ listId }) => write([{ store, without: listId }]),
  }
}
