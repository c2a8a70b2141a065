/**
 * Changed entries of a list that came in several pages. They wait on the device until the last one is there, and enter
 * the list together: laying each page into its buckets would write nearly all of them anew every time.
 */
import { chunk } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { CopyIdentity, Watermark } from '#contract/synchronization'
import type { DatabaseWrite, OfflineDatabase } from './offline-database'

/** It bears the identity of the copy to which it belongs. One that has taken its place begins with its own. */
export interface ArrivedPage extends CopyIdentity {
  listEntries: readonly ListEntry[]
  /** Where the next page begins. */
  nextWatermark: Watermark
  references?: string | null
}

export interface ArrivedPages {
  /** Those that wait, in their order. */
  read(list: { listId: number }): Promise<ArrivedPage[]>
  add(place: { listId: number; page: number }, arrived: ArrivedPage): Promise<void>
  clear(list: { listId: number }): Promise<void>
}

/** Copying a whole page at once would hold up the thread for a quarter of a second. */
const partLength = 250

export function makeArrivedPages(
  database: Pick<OfflineDatabase, 'get'>,
  write: (writes: DatabaseWrite[]) => Promise<void>,
): ArrivedPages {
  const store = 'arrivedEntries'

  async function readPage(listId: number, page: number): Promise<ArrivedPage | undefined> {
    const parts: ArrivedPage[] = []
    for (;;) {
      const part = (await database.get(store, [listId, page, parts.length])) as ArrivedPage | undefined
      if (!part) return parts[0] && { ...parts[0], listEntries: parts.flatMap(({ listEntries }) => listEntries) }
      parts.push(part)
    }
  }

  return {
    async read({ listId }) {
      const pages: ArrivedPage[] = []
      for (;;) {
        const page = await readPage(listId, pages.length)
        if (!page) return pages
        pages.push(page)
      }
    },
    add: ({ listId, page }, { listEntries, ...rest }) =>
      write(
        chunk(listEntries, partLength).map((part, index) => ({
          store,
          key: [listId, page, index],
          value: { ...rest, listEntries: part },
        })),
      ),
    clear: ({ listId }) => write([{ store, without: listId }]),
  }
}
