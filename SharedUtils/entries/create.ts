/**
 * New entries, with all that a list's fields give them. What people create goes by `createEntry` and its neighbours;
 * copies, moves and repetitions go by `openEntryWriter` and `repeatEntry`: they carry on what somebody has created
 * before, so "assign to whoever creates it" and the like say nothing of them.
 */
import { partition, pick, uniq } from 'es-toolkit'
import { type EntryRecord, type EntryValues, type ListEntry, type NewEntry, sortOrderOf } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateElementBusinessDataNow } from '../constants/data-model/fields'
import { TavrikError } from '../errors/errors'
import { listEntryReorderConfig } from '../formats/entries'
import type { EntryData, EntryStep } from './data'
import { getEntryDefaultsForElement } from './defaults'
import { refuseCyclicDependencies } from './dependencies'
import { findEnds } from './ends'
import { updateMirrorReferencesForEntry } from './mirrors'
import { getReferenceInList, withReferences } from './references'
import { settleRoots } from './roots'
import { byUser, findEntries, findEntry, getEntry, type ListRules, readRules, typeNameOf, writeEntry } from './rules'
import { stepFrom } from './sort-order'
import { subentryPathToDepth } from './subentry-paths'
import { addChildren } from './tree'
import { changeValues } from './update'
import { computeListEntryProperties, pickFieldValues } from './values'

const { step: orderStep, defaultStart } = listEntryReorderConfig

/** What a new entry may bring along besides the values of its fields. */
const ownKeys = [
  'checklists',
  'originProvider',
  'originData',
  'origin_created_at',
  'origin_updated_at',
  'occurrence',
] as const satisfies (keyof EntryRecord)[]

/** Instead of a place in the order the end at which the entry shall stand. */
export type GivenEntry = Omit<NewEntry, 'sortOrder'> & { sortOrder?: NewEntry['sortOrder'] | 'highest' | 'lowest' }

const readOrder = ({ sortOrder }: GivenEntry) =>
  sortOrder === undefined || sortOrder === 'highest' || sortOrder === 'lowest' ? undefined : sortOrderOf({ sortOrder })

/** Some fields assign whoever creates an entry: one for a single person only where nobody is chosen. */
function assignCreator({ user }: EntryStep, { elements }: ListRules, values: EntryValues): EntryValues {
  const assigned = { ...values }
  for (const element of elements) {
    if (!user?.id || typeNameOf(element) !== 'Persons' || !element.elementData?.assignToEntryCreator) continue
    const key = `${element.uuid}_persons` as const
    const chosen = values[key] ?? []
    if (element.elementData.multiple !== false || chosen.length === 0) assigned[key] = uniq([...chosen, user.id])
  }
  return assigned
}

type WriteNew = (
  uuid: string | undefined,
  given: GivenEntry,
  own: Partial<EntryRecord> & Pick<EntryRecord, 'sortOrder'>,
  /** What it copies or repeats. */
  original?: ListEntry,
) => ListEntry
type OpenWriter = (step: EntryStep, rules: ListRules) => WriteNew

/**
 * Makes what writes the copies of entries, and whatever else nobody creates themselves; their places in the tree are
 * left to the caller.
 */
export const openEntryWriter: OpenWriter = (step, rules) => openWriter(step, rules, values => values)

/** The same for what a person creates. */
const openNewEntries: OpenWriter = (step, rules) =>
  openWriter(step, rules, values => assignCreator(step, rules, values))

function openWriter(step: EntryStep, rules: ListRules, complete: (values: EntryValues) => EntryValues): WriteNew {
  const { listId, elements, tree } = rules
  const readDefaults = (of: readonly ListElement[], now: string): EntryValues =>
    Object.assign({}, ...of.map(element => getEntryDefaultsForElement(element, { ...step, now })))
  const [dated, others] = partition(elements, ({ businessData }) => businessData?.date === dateElementBusinessDataNow)
  const defaults = readDefaults(others, step.now)
  const awaited = new Set<string>()
  return (uuid, given, own, original) => {
    if (!uuid) throw new TavrikError('API_VALIDATION_FAILED', 'A new entry needs a uuid')
    if (findEntry(step, listId, uuid))
      throw new TavrikError('RESOURCE_ALREADY_EXISTS', `There is an entry ${uuid} already`)
    // When the person made it, unless that clock is ahead.
    const isPast = given.created_at && Date.parse(given.created_at) < Date.parse(step.now)
    const createdAt = isPast ? (given.created_at as string) : step.now
    // Not spread: a copy to which names are added one by one takes twenty times as long.
    const values: EntryValues = Object.assign(
      {},
      defaults,
      dated.length ? readDefaults(dated, createdAt) : undefined,
      pickFieldValues(elements, given),
    )
    // Children come by a change of the new entry: they have to leave their parents.
    if (tree) values[tree.references] = []
    const entry: ListEntry = Object.assign(
      pick(given, ownKeys),
      computeListEntryProperties(step, rules, undefined, complete(values)),
      { uuid, listId, created_at: createdAt, ...byUser(step, 'created'), deprecated_at: null },
      { updated_at: step.now, ...byUser(step, 'updated') },
      own,
    )
    refuseCyclicDependencies(step, rules, entry, awaited)
    const written = writeEntry(step, entry)
    updateMirrorReferencesForEntry(step, rules, undefined, written, original)
    return written
  }
}

/** The ends of all that the list ever held. Undefined when no entry has a number. */
function findOutermostOrders(data: EntryData, listId: number): { lowest: number; highest: number } | undefined {
  const { lowest, highest } = data.ends?.(listId) ?? findEnds(data.entries(listId)?.values() ?? [], undefined)
  return lowest === undefined || highest === undefined ? undefined : { lowest, highest }
}

/** The places behind all others, one after the other. */
export function openPlacesBehind(data: EntryData, listId: number): () => number {
  const ends = findOutermostOrders(data, listId)
  const start = ends ? ends.highest + 1 : defaultStart
  let count = 0
  return () => start + count++ * orderStep
}

/** New entries go where the person wants new ones, unless a place is given. */
function chooseOrder(step: EntryStep, listId: number, given: GivenEntry): number {
  const order = readOrder(given)
  if (order !== undefined) return order
  const ends = findOutermostOrders(step, listId)
  if (!ends) return defaultStart
  const end = given.sortOrder ?? step.user?.settings?.defaultSortOrderForNewEntries
  return end === 'highest' ? stepFrom(ends.highest, orderStep) : stepFrom(ends.lowest, -orderStep)
}

interface NewOne {
  listId: number
  uuid: string
  values: GivenEntry
}
function addOne(step: EntryStep, { listId, uuid, values }: NewOne, open: OpenWriter, original?: ListEntry): ListEntry {
  const rules = readRules(step, listId)
  const { tree } = rules
  open(step, rules)(uuid, values, { sortOrder: chooseOrder(step, listId, values) }, original)
  if (tree) {
    settleRoots(step, tree, [uuid])
    if (values[tree.references]?.length)
      changeValues(step, rules, getEntry(step, listId, uuid), pick(values, [tree.references]))
  }
  return getEntry(step, listId, uuid)
}

/** What a person creates. */
export const createEntry = (step: EntryStep, entry: NewOne): ListEntry => addOne(step, entry, openNewEntries)

/** The next one of a series: it belongs to those who had the one before, whoever has finished that. */
export const repeatEntry = (step: EntryStep, entry: NewOne, former?: ListEntry): ListEntry =>
  addOne(step, entry, openEntryWriter, former)

/** Several at once stand behind all others, in their order, wherever the person wants single ones. */
function writeNewEntries(
  step: EntryStep,
  rules: ListRules,
  entries: readonly GivenEntry[],
  own?: Partial<EntryRecord>,
): string[] {
  const nextPlace = openPlacesBehind(step, rules.listId)
  const write = openNewEntries(step, rules)
  return entries.map(given => write(given.uuid, given, { ...own, sortOrder: nextPlace() }).uuid)
}

export function createEntries(
  step: EntryStep,
  { listId, entries }: { listId: number; entries: readonly GivenEntry[] },
): ListEntry[] {
  const rules = readRules(step, listId)
  const uuids = writeNewEntries(step, rules, entries)
  if (rules.tree) settleRoots(step, rules.tree, uuids)
  return findEntries(step, listId, uuids)
}

interface BelowParent {
  listId: number
  /** The parent's. */
  uuid: string
  listElementUuid: string
  /** The child to stand right behind; null: first, absent: last. */
  beforeAnchorUuid?: string | null
}

function openParent(step: EntryStep, { listId, uuid, listElementUuid, beforeAnchorUuid }: BelowParent) {
  const rules = readRules(step, listId)
  const { tree } = rules
  if (tree?.element.uuid !== listElementUuid) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const parent = getEntry(step, listId, uuid)
  const anchor = (parent[tree.references] ?? []).indexOf(beforeAnchorUuid ?? '')
  // Somebody may have taken the anchor elsewhere meanwhile. Most move it one level out: then it stands below the last child.
  const place = beforeAnchorUuid === null ? 0 : anchor < 0 ? undefined : anchor + 1
  // Somebody may have archived the parent meanwhile: what was meant for it comes back with it.
  return { rules, tree, parent, place, own: { deprecated_at: parent.deprecated_at ?? null } }
}

export function createSubentry(
  step: EntryStep,
  { subentry, ...where }: BelowParent & { subentry: GivenEntry },
): { parentEntry: ListEntry; subentry: ListEntry } {
  const { rules, tree, parent, place, own } = openParent(step, where)
  const created = openNewEntries(step, rules)(subentry.uuid, subentry, {
    ...own,
    // Steps are written down one after the other. With the newest first, boards would show them backwards.
    sortOrder: chooseOrder(step, rules.listId, { ...subentry, sortOrder: subentry.sortOrder ?? 'highest' }),
  })
  addChildren(step, tree, parent, [created], place)
  return {
    parentEntry: getEntry(step, rules.listId, parent.uuid),
    subentry: getEntry(step, rules.listId, created.uuid),
  }
}

export interface SubentryWrapper {
  entry: GivenEntry
  /** In the whole tree. Without one the entry goes right below the parent. */
  targetDepth?: number
}
/**
 * A run of entries, each at its own depth, as lines that are indented: each belongs to the nearest one before that is
 * less deep.
 */
export function createSubentries(
  step: EntryStep,
  { subentryWrappers, ...where }: BelowParent & { subentryWrappers: readonly SubentryWrapper[] },
): { parentEntry: ListEntry; subentries: ListEntry[] } {
  const { rules, tree, parent, place, own } = openParent(step, where)
  const { listId } = rules
  const given = subentryWrappers.map(({ entry }) => entry)
  const created = findEntries(step, listId, writeNewEntries(step, rules, given, own))

  const least = subentryPathToDepth(parent[tree.path]) + 1
  const depths = subentryWrappers.map(({ targetDepth }, index) =>
    index === 0 ? least : Math.max(targetDepth ?? least, least),
  )
  const top: ListEntry[] = []
  const childrenOf = created.map((): ListEntry[] => [])
  /** The places of those that the next one may belong to, each deeper than the one before. */
  const above: number[] = []
  for (const [index, entry] of created.entries()) {
    while (above.length && (depths[above.at(-1) as number] as number) >= (depths[index] as number)) above.pop()
    const parentIndex = above.at(-1)
    const siblings = parentIndex === undefined ? top : (childrenOf[parentIndex] as ListEntry[])
    siblings.push(entry)
    above.push(index)
  }
  for (const [index, entry] of created.entries()) {
    const copies = (childrenOf[index] as ListEntry[]).map(child => getReferenceInList(child, rules.taskData))
    if (copies.length) writeEntry(step, entry, withReferences(entry, tree, copies))
  }
  addChildren(step, tree, parent, top, place)
  return {
    parentEntry: getEntry(step, listId, parent.uuid),
    subentries: created.map(({ uuid }) => getEntry(step, listId, uuid)),
  }
}
