import type { ChangedRecords } from '#contract/store'
import { unconcerned } from './building-blocks'

/** Finds one record among the changes of its collection, as it is now, or as it was when it went. */
export function findRecord<T extends object>(
  { added, changed, removed }: ChangedRecords,
  identifiers: Partial<T>,
): T | typeof unconcerned {
  const isMeant = (record: T) =>
    Object.entries(identifiers).every(([field, value]) => record[field as keyof T] === value)
  for (const records of [added, changed, removed] as (readonly T[] | undefined)[]) {
    const found = records?.find(isMeant)
    if (found) return found
  }
  return unconcerned
}

/**
 * Of what is told alone: the record as it is now, or as it was when it went. A store that has taken over names none.
 */
export const oneOf = <T>({ added, changed, removed }: ChangedRecords, load: () => Promise<T>) =>
  ((added ?? changed ?? removed) as T | undefined) ?? load()
