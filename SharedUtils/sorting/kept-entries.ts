/**
 * The entries of a list that meet a filter, in order, while people go on changing them.
 * A change costs a search and a short move, however long the list is. When fields, settings or the day change, make a
 * new one.
 */
import { chunk } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from './entry-order'

/** Without `before` the entry is new, without `after` it is gone. */
export interface EntryChange {
  before?: ListEntry
  after?: ListEntry
}

export interface KeptEntries {
  readonly length: number
  slice(from?: number, to?: number): ListEntry[]
  /** What has happened since the last call, at most one change an entry. */
  change(changes: readonly EntryChange[]): void
}

/** An entry moves only its neighbours in a block. */
const blockLength = 500

/** Going on would show entries that are gone, or some twice. */
const missedChange = () => new Error('An entry is not where it was: a change to it was left out')

/** `isReady`: these are the wanted ones, in their order. */
export function keepEntries(
  all: Iterable<ListEntry>,
  order: EntryOrder,
  isWanted: (entry: ListEntry) => boolean = () => true,
  isReady = false,
): KeptEntries {
  let blocks: ListEntry[][] = []
  let length = 0
  const take = (entries: readonly ListEntry[]) => {
    blocks = chunk(entries, blockLength)
    length = entries.length
  }
  const sort = (entries: readonly ListEntry[]) => take(order.sort(entries))
  if (isReady) take(Array.from(all))
  else sort(Array.from(all).filter(isWanted))

  const slice = (from = 0, to = length) => {
    const entries: ListEntry[] = []
    let passed = 0
    for (const block of blocks) {
      if (passed >= to) break
      if (passed + block.length > from) entries.push(...block.slice(Math.max(from - passed, 0), to - passed))
      passed += block.length
    }
    return entries
  }

  /** The block in which the entry lies, or belongs. */
  const findBlock = (entry: ListEntry) => {
    const ends = blocks.map(block => block.at(-1) as ListEntry)
    return Math.min(order.findPlace(ends, entry), blocks.length - 1)
  }
  const remove = (entry: ListEntry) => {
    const index = findBlock(entry)
    const block = blocks[index] ?? []
    const place = order.findPlace(block, entry)
    if (block[place]?.uuid !== entry.uuid) throw missedChange()
    block.splice(place, 1)
    if (block.length === 0) blocks.splice(index, 1)
    length--
  }
  const add = (entry: ListEntry) => {
    if (length === 0) return sort([entry])
    const index = findBlock(entry)
    const block = blocks[index] as ListEntry[]
    block.splice(order.findPlace(block, entry), 0, entry)
    if (block.length > 2 * blockLength) blocks.splice(index, 1, ...chunk(block, blockLength))
    length++
  }

  return {
    get length() {
      return length
    },
    slice,
    change(changes) {
      const leaving = changes.flatMap(({ before }) => (before && isWanted(before) ? [before] : []))
      const coming = changes.flatMap(({ after }) => (after && isWanted(after) ? [after] : []))
      // When a good part changes, sorting all that is nearly sorted is quicker.
      if (changes.length > length / 10) {
        const left = new Set(leaving.map(({ uuid }) => uuid))
        const staying = slice().filter(({ uuid }) => !left.has(uuid))
        if (staying.length !== length - leaving.length) throw missedChange()
        sort([...staying, ...coming])
      } else {
        leaving.forEach(remove)
        coming.forEach(add)
      }
    },
  }
}
