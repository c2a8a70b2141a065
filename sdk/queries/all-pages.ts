import type { ListEntry } from '#contract/entries'

const pageLength = 10_000

/** Pages of the server may overlap when entries move in between: each is taken once. */
export async function loadAllPages(
  loadPage: (page: { skip: number; limit: number }) => Promise<ListEntry[]>,
  checkAborted: () => void,
): Promise<ListEntry[]> {
  const all = new Map<string, ListEntry>()
  for (let skip = 0; ; skip += pageLength) {
    const page = await loadPage({ skip, limit: pageLength })
    checkAborted()
    for (const entry of page) all.set(`${entry.listId} ${entry.uuid}`, entry)
    if (page.length < pageLength) return [...all.values()]
  }
}
