/**
 * Whoever sees only some entries has to go on with those that they create. So these get the values that the restriction
 * asks for, as a new entry in a filtered view does.
 */
import { keyBy } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'
import { isFilterTree } from '#shared/filters/check-tree'
import { tryToMatchEntryForFilter } from '#shared/filters/fill-entry'
import { permits, type WriteContext } from '../rights/rights'
import type { Work } from './entry-action'

/** People who may only write see nothing at all, and know what is theirs. */
const restrictionOf = ({ sight: { right } }: Work) =>
  permits(right, 'getListEntries') ? right.entryRestrictions?.filter : undefined

export function fillForSight(work: Work, { caller, now }: WriteContext, values: NewEntry): NewEntry {
  const filter = restrictionOf(work)
  if (!isFilterTree(filter)) return values
  const { user } = caller
  return tryToMatchEntryForFilter({
    entry: values,
    filter,
    elementsById: keyBy(work.sight.list.elements, ({ id }) => id),
    ...(user && { userId: user.id }),
    now: Date.parse(now),
  })
}

/**
 * Some restrictions name no value that could be written, and others are not met by what was. Such an entry would be lost
 * to its author at once. Of many that are created together, the error tells which it is.
 */
export function requireSight(work: Work, uuid: string): void {
  if (!restrictionOf(work)) return
  const entry = work.step.entries(work.sight.list.listId).get(uuid)
  if (!entry || work.sight.sees(entry)) return
  throw new TavrikError('ENTRY_OUT_OF_SIGHT', undefined, undefined, [{ entry: uuid }])
}
