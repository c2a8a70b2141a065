/**
 * The entries of one list in 256 buckets, by the first two digits of their uuid: a change copies one bucket, not the
 * list.
 *
 * Always true: only the step that made a copy writes to it, and only until it ends. Whoever holds an `EntryBuckets`
 * besides that step can go on reading.
 */
import type { EntryMap, ListEntry } from '#contract/entries'

export type Bucket = ReadonlyMap<string, ListEntry>
export const bucketCount = 256

export const bucketOf = (uuid: string): number => {
  const number = Number.parseInt(uuid.slice(0, 2), 16)
  return Number.isNaN(number) ? 0 : number
}

export class EntryBuckets implements EntryMap {
  readonly buckets: readonly (Bucket | undefined)[]
  #size: number

  constructor(
    buckets: readonly (Bucket | undefined)[] = [],
    size = buckets.reduce((sum, bucket) => sum + (bucket?.size ?? 0), 0),
  ) {
    this.buckets = buckets
    this.#size = size
  }

  static from(entries: Iterable<ListEntry>): EntryBuckets {
    const edited = new EditedBuckets(new EntryBuckets())
    for (const entry of entries) edited.put(entry)
    return edited
  }

  get size(): number {
    return this.#size
  }

  protected resize(by: number): void {
    this.#size += by
  }

  get(uuid: string): ListEntry | undefined {
    return this.buckets[bucketOf(uuid)]?.get(uuid)
  }

  /** By hand: nested generators take five times as long, and every view walks its list by this. */
  values(): IterableIterator<ListEntry> {
    const { buckets } = this
    let next = 0
    let within: Iterator<ListEntry> | undefined
    const iterator: IterableIterator<ListEntry> = {
      [Symbol.iterator]: () => iterator,
      next() {
        for (;;) {
          const step = within?.next()
          if (step && !step.done) return step
          if (next >= buckets.length) return { done: true, value: undefined }
          within = buckets[next++]?.values()
        }
      },
    }
    return iterator
  }
}

/** The copy that one step writes to. */
export class EditedBuckets extends EntryBuckets {
  declare readonly buckets: (Bucket | undefined)[]
  #own = new Map<number, Map<string, ListEntry>>()

  constructor(base: EntryBuckets) {
    super([...base.buckets], base.size)
  }

  put(entry: ListEntry): void {
    const bucket = this.#editable(bucketOf(entry.uuid))
    const before = bucket.size
    bucket.set(entry.uuid, entry)
    this.resize(bucket.size - before)
  }

  delete(uuid: string): void {
    if (this.#editable(bucketOf(uuid)).delete(uuid)) this.resize(-1)
  }

  #editable(number: number): Map<string, ListEntry> {
    const own = this.#own.get(number) ?? new Map(this.buckets[number])
    this.#own.set(number, own)
    this.buckets[number] = own
    return own
  }
}
