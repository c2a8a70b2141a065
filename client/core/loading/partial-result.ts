/**
 * Data that may be a part of the whole, what it lacks, and the way to ask for that again: one value.
 * Always true: nobody takes the data alone. `<Loaded>` shows it under a line that names what is missing.
 */
import type { TavrikError } from '#shared/errors/errors'

export interface MissingList {
  /** Absent where nobody knows which lists there are. */
  listId?: number
  error: TavrikError
}
export interface Gaps {
  /** Empty for the whole. */
  readonly missing: readonly MissingList[]
  retry(): void
}

const data = Symbol('data')
export interface PartialResult<T> extends Gaps {
  readonly [data]: T
}
/** What `<Loaded>` draws: the data of a partial result, and anything else as it is. */
export type DataOf<T> = T extends PartialResult<infer Data> ? Data : T

const none: Gaps = { missing: [], retry: () => {} }

export const partialResult = <T>(value: T, { missing, retry }: Gaps = none): PartialResult<T> => ({
  missing,
  retry,
  [data]: value,
})

export const isPartialResult = (value: unknown): value is PartialResult<unknown> =>
  typeof value === 'object' && value !== null && data in value

/** What follows from the data lacks the same. */
export const mapResult = <T, U>(result: PartialResult<T>, change: (value: T) => U): PartialResult<U> =>
  partialResult(change(result[data]), result)

/** For a place that stands under a line which names what is missing, such as the inside of `<Loaded>`. */
export function openUnderNotice<T>(result: PartialResult<T>): T
export function openUnderNotice<T>(result: PartialResult<T> | null): T | null
export function openUnderNotice<T>(result: PartialResult<T> | null): T | null {
  return result === null ? null : result[data]
}
