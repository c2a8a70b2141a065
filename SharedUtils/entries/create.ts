/** New entries, with all that a list's fields give them. */
import { pick, uniq } from 'es-toolkit'
import { type EntryRecord, type EntryValues, type ListEntry, type NewEntry, sortOrderOf } from '#contract/entries'
import { TavrikError } from '../errors'
import { listEntryReorderConfig } from '../formats/entries'
import type { EntryStep } from './data'
import { getEntryDefaultsForElement } from './defaults'
import { refuseCyclicDependencies } from './dependencies'
import { updateMirrorReferencesForEntry } from './mirrors'
import { byUser, findEntry, getEntry, type ListRules, readRules, typeNameOf, writeEntry } from './rules'
import { findOutermostOrders, stepFrom } from './sort-order'
import { adoptChildren, settleRoots } from './tree'
import { computeListEntryProperties, pickFieldValues } from './values'

const { defaultStart } = listEntryReorderConfig

/** What a new entry may bring along besides the values of its fields. */
const ownKeys = ['checklists', 'originProvider', 'originData', 'origin_created_at', 'origin_updated_at', 'occurrence'] as const satisfies (keyof EntryRecord)[]

type Ends = 'highest' | 'lowest'
export type GivenEntry = Omit<NewEntry, 'sortOrder'> & { sortOrder?: NewEntry['sortOrder'] | Ends }

const readOrder = ({ sortOrder }: GivenEntry) =>
  sortOrder === undefined || sortOrder === 'highest' || sortOrder === 'lowest' ? undefined : sortOrderOf({ sortOrder })

/** Some fields assign whoever creates an entry. */
function assignCreator({ user }: EntryStep, { elements }: ListRules, values: EntryValues): EntryValues {
  const assigned = { ...values }
  for (const element of elements) {
    const key = `${element.uuid}_persons` as const
    if (user && typeNameOf(element) === 'Persons' && element.elementData?.assignToEntryCreator) assigned[key] = uniq([...(values[key] ?? []), user.id])
  }
  return assigned
}

/** Writes a new entry; its place in the tree is left to the caller. */
export function writeNewEntry(step: EntryStep, rules: ListRules, uuid: string, given: NewEntry, fixed: Partial<EntryRecord>): ListEntry {
  if (!uuid) throw new TavrikError('API_VALIDATION_FAILED', 'A new entry needs a uuid')
  if (findEntry(step, rules.listId, uuid)) throw new TavrikError('RESOURCE_ALREADY_EXISTS', `There is an entry ${uuid} already`)
  const defaults = Object.assign({}, ...rules.elements.map(element => getEntryDefaultsForElement(element, step)))
  const values = { ...defaults, ...pickFieldValues(rules.elements, given) }
  const entry: ListEntry = {
    ...pick(given, ownKeys),
    ...computeListEntryProperties(step, rules, undefined, assignCreator(step, rules, values)),
    uuid,
    listId: rules.listId,
    // When the person made it, unless that clock is ahead.
    created_at: given.created_at && Date.parse(given.created_at) < Date.parse(step.now) ? given.created_at : step.now,
    ...byUser(step, 'created'),
    deprecated_at: null,
    sortOrder: defaultStart,
    ...fixed,
  }
  refuseCyclicDependencies(step, rules, entry)
  const written = writeEntry(step, entry)
  updateMirrorReferencesForEntry(step, rules, undefined, written)
  return written
}

/** New entries go where the person wants new ones, unless a place is given. */
function chooseOrder(step: EntryStep, listId: number, given: GivenEntry): number {
  const order = readOrder(given)
  if (order !== undefined) return order
  const ends = findOutermostOrders(step, listId)
  if (!ends) return defaultStart
  const end = given.sortOrder ?? step.user?.settings?.defaultSortOrderForNewEntries
  return end === 'highest' ? stepFrom(ends.highest, 1) : stepFrom(ends.lowest, -1)
}

export function createEntry(step: EntryStep, { listId, uuid, values }: { listId: number; uuid: string; values: GivenEntry }): ListEntry {
  const rules = readRules(step, listId)
  const entry = writeNewEntry(step, rules, uuid, values as NewEntry, { sortOrder: chooseOrder(step, listId, values) })
  if (!rules.tree) return entry
  settleRoots(step, rules.tree, [uuid])
  if (entry[rules.tree.references]?.length) adoptChildren(step, rules.tree, undefined, getEntry(step, listId, uuid))
  return getEntry(step, listId, uuid)
}
