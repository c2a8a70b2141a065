/** So many records come with one answer. */
export const pageSize = 500

/** One page after the other, until one is not full. */
export async function loadPages<T>(
  load: (page: { limit: number; skip: number }) => Promise<{ found: readonly T[]; hasMore: boolean }>,
  signal?: AbortSignal,
): Promise<T[]> {
  const all: T[] = []
  for (let skip = 0; ; skip += pageSize) {
    const { found, hasMore } = await load({ limit: pageSize, skip })
    signal?.throwIfAborted()
    for (const record of found) all.push(record)
    if (!hasMore) return all
  }
}
