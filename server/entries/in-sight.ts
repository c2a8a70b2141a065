/**
 * Whoever sees only some entries has to go on with those that they add, in whichever way. So these get the values that
 * the restriction asks for, as a new entry in a filtered view does.
 */
import { keyBy, pickBy } from 'es-toolkit'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { allElementsFilterId, filterTermModi } from '#shared/constants/data-model/filters'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { readRules, typeNameOf } from '#shared/entries/rules'
import { changeValues } from '#shared/entries/update'
import { TavrikError } from '#shared/errors/errors'
import { isFilterTree } from '#shared/filters/check-tree'
import { tryToMatchEntryForFilter } from '#shared/filters/fill-entry'
import { type FilterTree, getAllFilterTerms } from '#shared/filters/filter-tree'
import { compileSearch } from '#shared/search/matches'
import { getPrimaryColumn } from '#shared/sorting/primary-column'
import { readerOf } from '../accounts/people'
import { permits, type WriteContext } from '../rights/rights'
import type { EntryWriteStep } from './step'
import type { VisibleList } from './visible-list'

/** People who may only write see nothing at all, and know what is theirs. */
function restrictionOf({ right }: VisibleList): FilterTree | undefined {
  const filter = permits(right, 'getListEntries') ? right.entryRestrictions?.filter : undefined
  return isFilterTree(filter) ? filter : undefined
}

function findSeen(entries: Iterable<ListEntry>, sees: (entry: ListEntry) => boolean): ListEntry | undefined {
  for (const entry of entries) if (sees(entry)) return entry
  return undefined
}

/** Of them an entry takes one more without becoming something else. */
const typesToShare: readonly FieldTypeName[] = ['References', 'Categories', 'Persons']

/**
 * A restriction such as "any field contains Navarro" doesn't say which field. The entries that this person sees do: where
 * they name Navarro as their customer, so does a new one, and its texts stay as they were written.
 */
function shareWhatIsSought({ list, sees }: VisibleList, filter: FilterTree, values: NewEntry): NewEntry {
  const fields = list.elements.filter(field => typesToShare.includes(typeNameOf(field)) && !hasFormula(field))
  const shared: NewEntry = { ...values }
  for (const { elementId, text, modus, negated } of getAllFilterTerms(filter)) {
    const isSought = (elements: readonly ListElement[], entry: NewEntry) =>
      compileSearch(text, modus ?? filterTermModi.CONTAINS, elements)(entry)
    if (elementId !== allElementsFilterId || negated || !text || isSought(list.elements, shared)) continue
    const like = findSeen(list.values(), sees)
    for (const field of like ? fields : []) {
      const column = getPrimaryColumn({ listElement: field }) as keyof NewEntry
      const names = `${column}_sort` as keyof NewEntry
      const records = (like?.[names] ?? []) as readonly { id: number; uuid: string }[]
      const record = records.find(each => isSought([field], { [names]: [each] } as object as NewEntry))
      if (!record || (shared[column] as readonly unknown[] | undefined)?.length) continue
      const value = typeNameOf(field) === 'References' ? record.uuid : record.id
      // With its name, or the text would seem to be missing still.
      Object.assign(shared, { [column]: [value], [names]: [record] })
      break
    }
  }
  return shared
}

export function fillForReadScope(sight: VisibleList, { caller, now }: WriteContext, values: NewEntry): NewEntry {
  const filter = restrictionOf(sight)
  if (!filter) return values
  const { id: userId, timezone } = readerOf(caller)
  return tryToMatchEntryForFilter({
    entry: shareWhatIsSought(sight, filter, values),
    filter,
    elementsById: keyBy(sight.list.elements, ({ id }) => id),
    ...(userId && { userId }),
    timezone,
    now: Date.parse(now),
  })
}

/**
 * What was copied, moved or made of something else gets its values here. Some restrictions name no value that could be
 * written, and others are not met by what was. Such an entry would be lost to its author at once. Of many that are added
 * together, the error tells which it is.
 */
export function keepInReadScope(step: EntryWriteStep, sight: VisibleList, writing: WriteContext, uuid: string): void {
  if (!restrictionOf(sight)) return
  const { listId } = sight.list
  const find = () => step.entries(listId).get(uuid)
  const entry = find()
  if (!entry || !step.isNew(entry) || sight.sees(entry)) return
  const filled = fillForReadScope(sight, writing, entry)
  const lacking = pickBy(filled, (value, name) => value !== entry[name as keyof ListEntry]) as EntryValues
  changeValues(step, readRules(step, listId), entry, lacking)
  if (!sight.sees(find() as ListEntry))
    throw new TavrikError('ENTRY_OUT_OF_SIGHT', undefined, undefined, [{ entry: uuid }])
}
