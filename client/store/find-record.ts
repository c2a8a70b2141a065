import { isMatch } from 'es-toolkit/compat'
import type { Changes } from '#contract/store'
import { unconcerned } from './building-blocks'

/** Finds one record among the changes of its collection, as it is now, or as it was when it went. */
export function findRecord<T extends object>({ added, changed, removed }: Changes, identifiers: object): T | typeof unconcerned {
  for (const records of [added, changed, removed] as (readonly T[] | undefined)[]) {
    const found = records?.find(record => isMatch(record, identifiers))
    if (found) return found
  }
  return unconcerned
}
