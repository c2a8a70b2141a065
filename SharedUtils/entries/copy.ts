/** Copies of entries: duplicates in their own list, and what arrives in another list when entries move there. */
import { groupBy, isEqual, pick, pickBy, uniq } from 'es-toolkit'
import type { EntryRecord, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '../elements/element-categories'
import { hasFormula, haveOneCurrency, isPaired } from '../elements/elements'
import { translateCategories } from '../elements/match-categories'
import { TavrikError } from '../errors/errors'
import { createUUID } from '../utils/random'
import { archiveEntries } from './archive'
import { changeAwaited, findMoved } from './awaited'
import { findCarriedFields } from './carried-fields'
import { openEntryWriter, openPlacesBehind } from './create'
import type { EntryOrigin, EntryStep } from './data'
import { getReferenceInList, type ReferenceKeys, referenceKeysOf, withReferences } from './references'
import { compareOrder } from './reorder'
import { findReturning } from './returning'
import { makeRoots, settleRoots } from './roots'
import {
  findEntries,
  findEntry,
  getEntry,
  type ListRules,
  readRules,
  type SubentryTree,
  toValue,
  typeNameOf,
  uuidsOf,
  writeEntry,
} from './rules'
import {
  findParent,
  findTops,
  getAllChildrenOfListEntry,
  numberAtFirst,
  removeFromParents,
  settleBelow,
  settleBelowAll,
} from './tree'
import { changeValues } from './update'
import { makeUuidsFrom } from './uuids'

/**
 * From each original to the uuid of its copy. Thousands are copied in parts, with others answered in between: so each copy
 * is named before the first is made. A part holds no entry without the one above it, unless that was copied before.
 */
export type CopyUuids = ReadonlyMap<string, string>

type Pair = readonly [from: ListElement, to: ListElement]
interface Copying {
  from: ListRules
  to: ListRules
  /** Which field's values go to which field. Both have the same type. */
  fields: readonly Pair[]
  uuids: CopyUuids
  by: EntryOrigin['by']
  ownValues(entry: ListEntry): Partial<EntryRecord> & Pick<EntryRecord, 'sortOrder'>
  /** Besides those that it brings along. */
  findLeftValues?: ((entry: ListEntry) => EntryValues) | undefined
}

/** References among the entries are left out: they can only be made when all copies are there. */
export function translateValues(pair: Pair): (entry: ListEntry) => EntryValues {
  const [from, to] = pair
  const { name, businessDataDefinition } = elementcategoriesById[from.elementcategory]
  const isInsideList = name === 'Subentries' || name === 'Dependencies'
  const keys = Object.keys(businessDataDefinition).filter(
    key => !isInsideList || (key !== 'references' && key !== 'tags'),
  )
  const translate = (entry: ListEntry) =>
    Object.fromEntries(
      keys.map(key => [`${to.uuid}_${key}`, entry[`${from.uuid}_${key}` as keyof ListEntry]]),
    ) as EntryValues
  if (name !== 'Categories' || from === to) return translate
  const bring = translateCategories(from, to)
  // Empty where none goes along: the field's default would say what nobody said of this entry.
  return entry => ({
    ...translate(entry),
    [`${to.uuid}_categories`]: bring(entry[`${from.uuid}_categories`] ?? []),
  })
}

const idsOfFields = (fields: readonly Pair[]): EntryOrigin['fields'] =>
  new Map(fields.map(([own, theirs]) => [own.id, theirs.id]))

/**
 * Writes the copies, and what they are to each other: none of them has a place in the tree yet. Answers with those that
 * were there before and have got children.
 */
function writeCopies(step: EntryStep, copying: Copying, originals: readonly ListEntry[]): string[] {
  const { from, to, fields, uuids, by, ownValues, findLeftValues } = copying
  const write = openEntryWriter(step, to)
  const translators = fields.map(translateValues)
  const fieldIds = idsOfFields(fields)
  for (const entry of originals) {
    const values: EntryValues = Object.assign({}, ...translators.map(translate => translate(entry)))
    const given = { checklists: entry.checklists, ...values, ...findLeftValues?.(entry) }
    const copy = write(uuids.get(entry.uuid), given, ownValues(entry), entry)
    step.noteOrigin?.(copy, { entry, by, fields: fieldIds })
  }
  const grown: string[] = []
  for (const [own, theirs] of fields) {
    const isTree = own === from.tree?.element
    if (!isTree && own !== from.dependencies) continue
    const earlier = findEarlier(step, copying, originals, referenceKeysOf(own))
    if (isTree) {
      for (const entry of [...originals, ...earlier]) linkChildren(step, copying, entry, own)
      grown.push(...earlier.map(({ uuid }) => uuids.get(uuid) as string))
      continue
    }
    const arriving = new Set(uuidsOf(originals))
    const waiting = by === 'move' ? findWaitingThere(step, copying, arriving, referenceKeysOf(own)) : []
    for (const entry of originals) linkDependencies(step, copying, entry, [own, theirs])
    // What became of the others there is settled already.
    for (const entry of [...earlier, ...waiting]) linkDependencies(step, copying, entry, [own, theirs], arriving)
  }
  return grown
}

/** Whoever was copied before, and names one of the others. */
function findEarlier(
  step: EntryStep,
  { from, to, uuids }: Copying,
  originals: readonly ListEntry[],
  { references }: ReferenceKeys,
): ListEntry[] {
  if (originals.length === uuids.size) return []
  const isNew = new Set(uuidsOf(originals))
  const earlier: ListEntry[] = []
  for (const uuid of uuids.keys()) {
    const entry = isNew.has(uuid) ? undefined : findEntry(step, from.listId, uuid)
    if (entry?.[references]?.some(other => isNew.has(other)) && findCopy(step, to.listId, uuids, uuid))
      earlier.push(entry)
  }
  return earlier
}

/** Undefined before it is made. Somebody may have archived it since. */
function findCopy(step: EntryStep, listId: number, uuids: CopyUuids, original: string): ListEntry | undefined {
  const copy = findEntry(step, listId, uuids.get(original))
  return copy?.deprecated_at ? undefined : copy
}

/** Whoever moved to the other list before, and waits for one of those that arrive there now. */
const findWaitingThere = (
  step: EntryStep,
  { from, to, uuids }: Copying,
  arriving: ReadonlySet<string>,
  { references }: ReferenceKeys,
): ListEntry[] =>
  Array.from(step.entries(from.listId)?.values() ?? []).filter(
    entry =>
      entry.movedTo?.listId === to.listId &&
      !uuids.has(entry.uuid) &&
      entry[references]?.some(uuid => arriving.has(uuid)) &&
      findMoved(step, entry, to.listId),
  )

/** `awaited`: only these of all that the entry waits for. */
function linkDependencies(
  step: EntryStep,
  { from, to, uuids }: Copying,
  entry: ListEntry,
  [own, theirs]: Pair,
  awaited?: ReadonlySet<string>,
): void {
  /** Where an entry stands in the other list: as a copy, or since it moved there before. */
  const findThere = ({ listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>) =>
    uuids.has(uuid) ? findCopy(step, to.listId, uuids, uuid) : findMoved(step, { listId, uuid }, to.listId)
  const translate = (uuid: string) => {
    if (awaited && !awaited.has(uuid)) return []
    // A duplicate waits for the same entries as its original, unless these are copied, too.
    if (!uuids.has(uuid) && from.listId === to.listId) return uuid
    return findThere({ listId: from.listId, uuid })?.uuid ?? []
  }
  const references = (entry[`${own.uuid}_references`] ?? []).flatMap(translate)
  const copy = findThere(entry)
  if (references.length === 0 || !copy) return
  const tags = Object.entries(entry[`${own.uuid}_tags`] ?? {}).flatMap(([uuid, tag]) =>
    [translate(uuid)].flat().map(translated => [translated, tag]),
  )
  changeAwaited(step, to, copy, {
    field: theirs,
    awaited: [...(copy[`${theirs.uuid}_references`] ?? []), ...references],
    tags: { ...copy[`${theirs.uuid}_tags`], ...Object.fromEntries(tags) },
  })
}

function linkChildren(step: EntryStep, { to, uuids }: Copying, entry: ListEntry, own: ListElement): void {
  const children = findEntries(
    step,
    to.listId,
    (entry[`${own.uuid}_references`] ?? []).flatMap(uuid => uuids.get(uuid) ?? []),
  )
  if (!to.tree || children.length === 0) return
  const copy = getEntry(step, to.listId, uuids.get(entry.uuid) as string)
  writeEntry(
    step,
    copy,
    withChildren(copy, to.tree, [...uuidsOf(children), ...(copy[to.tree.references] ?? [])], children),
  )
}

/** `order`: of all children, old and new. */
const withChildren = (
  parent: ListEntry,
  tree: SubentryTree,
  order: readonly string[],
  added: readonly ListEntry[],
): EntryValues =>
  withReferences(
    { ...parent, ...toValue(tree.references, uniq(order)) },
    tree,
    added.map(child => getReferenceInList(child, tree.taskData)),
  )

interface EntriesToCopy {
  listId: number
  listEntryUuids: readonly string[]
  /** Where the same copies shall be made again, or store and server make them: see `makeUuidsFrom`. */
  makeUuid?: ((original: string) => string) | undefined
}

export interface CopyInList extends EntriesToCopy {
  /** From an entry to its copy. Others are named here. */
  listEntryUuidMap?: Readonly<Record<string, string>> | undefined
}

/** Names the copies of entries and of all that lies below them, the upper levels first. */
export function nameCopies(
  step: EntryStep,
  { listId, listEntryUuids, listEntryUuidMap = {}, makeUuid = createUUID }: CopyInList,
): CopyUuids {
  const { tree } = readRules(step, listId)
  const named = findEntries(step, listId, listEntryUuids)
  const originals = tree
    ? findTops(tree, named).flatMap(entry => [entry, ...getAllChildrenOfListEntry(step, tree, entry)])
    : named
  return new Map(originals.map(({ uuid }) => [uuid, listEntryUuidMap[uuid] ?? makeUuid(uuid)]))
}

/** Each stands right behind its original. */
export function makeCopies(
  step: EntryStep,
  listId: number,
  uuids: CopyUuids,
  part: readonly string[] = [...uuids.keys()],
): ListEntry[] {
  const rules = readRules(step, listId)
  const { tree } = rules
  const originals = findEntries(step, listId, part)
  // The same number: of two that share one the newer stands behind.
  const ownValues = ({ sortOrder }: ListEntry) => ({ sortOrder })
  const grown = writeCopies(
    step,
    {
      from: rules,
      to: rules,
      fields: findCarriedFields(step, rules).map(element => [element, element]),
      uuids,
      by: 'copy',
      ownValues,
    },
    originals,
  )
  if (tree) {
    const tops = originals.filter(entry => !entry[tree.parents]?.some(uuid => findCopy(step, listId, uuids, uuid)))
    settleBelowAll(step, tree, grown)
    placeBranches(step, tree, placeBeside(step, tree, tops, uuids))
  }
  return findEntries(
    step,
    listId,
    originals.map(({ uuid }) => uuids.get(uuid) as string),
  )
}

/** Duplicates entries with all that lies below them. */
export const copyEntries = (step: EntryStep, copy: CopyInList): ListEntry[] =>
  makeCopies(step, copy.listId, nameCopies(step, copy))

function placeBranches(step: EntryStep, tree: SubentryTree, uuids: readonly string[]): void {
  // What lies below them must not be taken for roots itself.
  settleBelowAll(step, tree, uuids)
  settleRoots(step, tree, uuids)
}

/** Puts copies below the parents of their originals. Answers with those that have none. */
function placeBeside(step: EntryStep, tree: SubentryTree, originals: readonly ListEntry[], uuids: CopyUuids): string[] {
  const copiesOf = (entries: readonly ListEntry[]) => entries.map(({ uuid }) => uuids.get(uuid) as string)
  const { '': roots = [], ...siblings } = groupBy(originals, entry => {
    const parent = findParent(step, tree, entry)
    return parent && !parent.deprecated_at ? parent.uuid : ''
  })
  for (const [uuid, copied] of Object.entries(siblings)) {
    numberAtFirst(step, tree, getEntry(step, tree.listId, uuid))
    const parent = getEntry(step, tree.listId, uuid)
    const isCopied = new Set(uuidsOf(copied))
    const order = (parent[tree.references] ?? []).flatMap(child =>
      isCopied.has(child) ? [child, uuids.get(child) as string] : child,
    )
    const copies = findEntries(step, tree.listId, copiesOf(copied))
    settleBelow(step, tree, writeEntry(step, parent, withChildren(parent, tree, order, copies)))
  }
  return copiesOf(roots)
}

export interface CopyingToList {
  listId: number
  targetListId: number
  suggestionsMap?: Readonly<Record<string, string | null>> | null | undefined
  /** Moves the entries: these here are archived. Else they are copied. */
  deprecateSourceEntries?: boolean | undefined
  /** Values go neither from nor to a field that is hidden from the person. */
  isSeen?(element: ListElement): boolean
  /** Nor does what lies below an entry, or was left in the other list, and is hidden from them: its copy would be theirs. */
  sees?(entry: ListEntry): boolean
}
export interface MoveToList extends CopyingToList, EntriesToCopy {
  listEntryUuidMap?: Readonly<Record<string, string>> | null | undefined
}

/**
 * All that lies below the entries, without hidden branches. A tree that moves in parts still holds what has gone: when it
 * goes on after a crash, the copies get the same names as before.
 */
function findSeenBelow(
  step: EntryStep,
  tree: SubentryTree,
  entries: readonly ListEntry[],
  { targetListId, sees = () => true }: CopyingToList,
): ListEntry[] {
  const below = getAllChildrenOfListEntry(step, tree, ...entries).filter(
    ({ deprecated_at, movedTo }) => !deprecated_at || movedTo?.listId === targetListId,
  )
  const hidden = new Set(uuidsOf(below.filter(entry => !sees(entry))))
  return below.filter(entry => !hidden.has(entry.uuid) && !entry[tree.parents]?.some(uuid => hidden.has(uuid)))
}

/** What lies below entries that leave, and does not go with them, stands by itself from now on. */
function leaveChildren(step: EntryStep, tree: SubentryTree, leaving: readonly ListEntry[]): void {
  const uuids = new Set(uuidsOf(leaving))
  const children = findEntries(
    step,
    tree.listId,
    leaving.flatMap(entry => entry[tree.references] ?? []),
  )
  const left = children.filter(({ uuid, deprecated_at }) => !deprecated_at && !uuids.has(uuid))
  if (!left.length) return
  settleBelowAll(step, tree, removeFromParents(step, tree, left))
  makeRoots(step, tree, findEntries(step, tree.listId, uuidsOf(left)))
  settleRoots(step, tree, uuidsOf(left))
}

/** Nobody names the copies of what goes along: their uuids follow from that of the copy above. */
function nameCopiesBelow(
  step: EntryStep,
  tree: SubentryTree,
  below: readonly ListEntry[],
  uuids: Map<string, string>,
): void {
  const unnamed = new Set(uuidsOf(below))
  for (const [uuid, copyUuid] of [...uuids]) {
    const makeUuid = makeUuidsFrom(copyUuid)
    for (const child of getAllChildrenOfListEntry(step, tree, getEntry(step, tree.listId, uuid)))
      if (unnamed.delete(child.uuid)) uuids.set(child.uuid, makeUuid())
  }
}

/** Live, or brought to the other list by an earlier part of the same move: others are still to be linked with it. */
export const isMoving = (
  { uuid, deprecated_at, movedTo }: ListEntry,
  { listEntryUuidMap, makeUuid }: Pick<MoveToList, 'listEntryUuidMap' | 'makeUuid'>,
): boolean => !deprecated_at || (movedTo != null && movedTo.uuid === (listEntryUuidMap?.[uuid] ?? makeUuid?.(uuid)))

/** Names what comes into being in the other list. */
export function nameMoved(step: EntryStep, move: MoveToList): CopyUuids {
  const { listId, listEntryUuids, listEntryUuidMap, makeUuid = createUUID } = move
  const named = findEntries(step, listId, listEntryUuids).filter(entry => isMoving(entry, move))
  const uuids = new Map(named.map(({ uuid }) => [uuid, listEntryUuidMap?.[uuid] ?? makeUuid(uuid)]))
  const { tree } = readRules(step, listId)
  /** Where the other list has a field for them, subentries go along. */
  if (tree && readFields(step, move).some(([own]) => own === tree.element))
    nameCopiesBelow(step, tree, findSeenBelow(step, tree, named, move), uuids)
  return uuids
}

const readFields = (step: EntryStep, { listId, targetListId, suggestionsMap, isSeen = () => true }: CopyingToList) =>
  pairFields(readRules(step, listId), readRules(step, targetListId), suggestionsMap).filter(pair => pair.every(isSeen))

/** The fields whose values would have gone along, had whoever moves the entries seen both sides. */
function findLeftFields(
  { tree, dependencies, elements }: ListRules,
  to: ListRules,
  fields: readonly Pair[],
  { isSeen }: CopyingToList,
): string[] {
  if (!isSeen) return []
  const settled = new Set([...fields.map(([own]) => own), tree?.element, dependencies])
  const hidden = to.elements.filter(other => !isSeen(other))
  return uuidsOf(
    elements.filter(
      own => !settled.has(own) && !hasFormula(own) && (!isSeen(own) || hidden.some(other => isAlike(own, other))),
    ),
  )
}

export const moveEntriesToList = (step: EntryStep, move: MoveToList): ListEntry[] =>
  moveNamed(step, move, nameMoved(step, move))

/**
 * Whoever was copied before what lies below them stays until all of it has gone, and takes along what was written
 * meanwhile.
 */
function bringChanges(step: EntryStep, { from, to, fields, uuids }: Copying, asCopied: ListEntry): void {
  const entry = getEntry(step, from.listId, asCopied.uuid)
  const copy = entry === asCopied ? undefined : findCopy(step, to.listId, uuids, entry.uuid)
  if (!copy) return
  const translators = fields
    .filter(([own]) => own !== from.tree?.element && own !== from.dependencies)
    .map(translateValues)
  const translate = (original: ListEntry): EntryValues =>
    Object.assign({}, ...translators.map(translator => translator(original)))
  const before = translate(asCopied)
  const changed = pickBy(translate(entry), (value, name) => !isEqual(value, before[name as keyof EntryValues]))
  const own = isEqual(entry.checklists, asCopied.checklists) ? {} : { checklists: entry.checklists }
  if (Object.keys(changed).length || own.checklists) changeValues(step, to, copy, changed, own)
  const written = (entry.comment_count ?? 0) - (asCopied.comment_count ?? 0)
  if (written <= 0) return
  const present = getEntry(step, to.listId, copy.uuid)
  const counted = step.put({ ...present, comment_count: (present.comment_count ?? 0) + written })
  step.noteOrigin?.(counted, { entry, by: 'move', fields: idsOfFields(fields) })
}

/**
 * `part`: what is copied now. `leaving`: what leaves the list now, as it was when it was copied. An entry leaves after
 * all that lies below it.
 */
export function moveNamed(
  step: EntryStep,
  move: CopyingToList,
  uuids: CopyUuids,
  part: readonly string[] = [...uuids.keys()],
  leaving?: readonly ListEntry[],
): ListEntry[] {
  const { listId, targetListId, deprecateSourceEntries = false, sees = () => true } = move
  const from = readRules(step, listId)
  const to = readRules(step, targetListId)
  const fields = readFields(step, move)
  const originals = findEntries(step, listId, part)
    .filter(entry => !entry.deprecated_at)
    .sort(compareOrder)
  // Its number in the other list would put it between any two here.
  const nextPlace = openPlacesBehind(step, targetListId)
  const ownValues = (entry: ListEntry) => ({
    sortOrder: nextPlace(),
    comment_count: entry.comment_count,
    originProvider: 'tavrik',
    originData: {
      ...pick(entry, ['id', 'uuid', 'shortId', 'listId', 'displayString']),
      listShortId: from.list?.shortId,
      listName: from.list?.name,
      listEntryShortId: entry.shortId,
      listEntryDisplayString: entry.displayString,
      isListEntryDeprecated: deprecateSourceEntries,
    },
    origin_created_at: entry.created_at,
    origin_updated_at: entry.updated_at,
  })
  const by = deprecateSourceEntries ? 'move' : 'copy'
  const returning = deprecateSourceEntries ? findReturning(step, { entries: originals, to, fields, sees }) : undefined
  const copying: Copying = { from, to, fields, uuids, by, ownValues, findLeftValues: returning?.findLeftValues }
  const grown = writeCopies(step, copying, originals)
  returning?.takeOver(uuids)

  const copies = originals.map(({ uuid }) => uuids.get(uuid) as string)
  if (to.tree) {
    const { tree } = to
    const parents = findEntries(step, targetListId, [...copies, ...grown])
    const children = new Set(parents.flatMap(copy => copy[tree.references] ?? []))
    settleBelowAll(step, tree, grown)
    placeBranches(
      step,
      tree,
      copies.filter(uuid => !children.has(uuid)),
    )
  }
  if (deprecateSourceEntries) {
    const gone = leaving ?? originals
    for (const asCopied of leaving ?? []) bringChanges(step, copying, asCopied)
    if (from.tree) leaveChildren(step, from.tree, findEntries(step, listId, uuidsOf(gone)))
    // What the other list has no field for stays here: others refer to these entries on, and find the way by them. So it
    // does where its field there has no partner among them, as in a duplicated list: nothing would take the place, and
    // a sum would fall.
    const removeEntriesFromReferences = fields
      .filter(([own, other]) => isAlike(own, other) && (isPaired(other) || !isPaired(own)))
      .map(([own]) => own)
    archiveEntries(step, {
      listId,
      listEntryUuids: uuidsOf(gone),
      removeEntriesFromReferences,
      ...(leaving && { leavingSoon: uuids }),
    })
    const leftFields = findLeftFields(from, to, fields, move)
    // Whoever has it open, or comes by an old link, finds the way.
    for (const { uuid } of gone) {
      const movedTo = {
        listId: targetListId,
        uuid: uuids.get(uuid) as string,
        ...(leftFields.length && { leftFields }),
      }
      writeEntry(step, getEntry(step, listId, uuid), { movedTo })
    }
  }
  return findEntries(step, targetListId, copies)
}

/** As the person mapped them; else each field goes to the first of its type that is still free. */
function pairFields(from: ListRules, to: ListRules, suggestionsMap: MoveToList['suggestionsMap']): Pair[] {
  const suggested = Object.entries(suggestionsMap ?? {}).flatMap(([uuid, target]) =>
    target ? [[uuid, target] as const] : [],
  )
  if (suggestionsMap && Object.keys(suggestionsMap).length) {
    if (new Set(suggested.map(([, target]) => target)).size < suggested.length) {
      throw new TavrikError(
        'API_VALIDATION_FAILED',
        'MOVE_LIST_ENTRIES_TO_LIST: duplicate targetUuid in suggestionsMap',
      )
    }
    const pairs = suggested.map(([uuid, target]) => [
      from.elements.find(own => own.uuid === uuid),
      to.elements.find(other => other.uuid === target),
    ])
    if (!pairs.flat().every(element => element)) {
      throw new TavrikError(
        'API_VALIDATION_FAILED',
        'MOVE_LIST_ENTRIES_TO_LIST: could not find elements referenced by suggestionsMap',
      )
    }
    return (pairs as [ListElement, ListElement][]).filter(
      ([own, other]) => own.elementcategory === other.elementcategory && haveOneCurrency(own, other),
    )
  }
  const taken = new Set<ListElement>()
  return from.elements.flatMap(own => {
    const match = to.elements.find(other => !taken.has(other) && own !== from.tree?.element && isAlike(own, other))
    if (match) taken.add(match)
    return match ? [[own, match] as const] : []
  })
}

const isAlike = (own: ListElement, other: ListElement) =>
  own.elementcategory === other.elementcategory &&
  haveOneCurrency(own, other) &&
  (typeNameOf(own) !== 'References' || own.elementData?.childListUUID === other.elementData?.childListUUID)
