/** Copies of entries: duplicates in their own list, and what arrives in another list when entries move there. */
import { pick, uniq } from 'es-toolkit'
import type { EntryRecord, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '../elements/element-categories'
import { matchCategories } from '../elements/match-categories'
import { TavrikError } from '../errors/errors'
import { createUUID } from '../utils/random'
import { archiveEntries } from './archive'
import { openEntryWriter } from './create'
import type { EntryOrigin, EntryStep } from './data'
import { getReferenceInList, withReferences } from './references'
import { compareOrder } from './reorder'
import { findReturning } from './returning'
import { makeRoots, settleRoots } from './roots'
import {
  findEntries,
  getEntry,
  type ListRules,
  readRules,
  type SubentryTree,
  toValue,
  typeNameOf,
  uuidsOf,
  writeEntry,
} from './rules'
import { addChildren, findParent, findTops, getAllChildrenOfListEntry, removeFromParents, settleBelowAll } from './tree'
import { changeValues } from './update'
import { makeUuidsFrom } from './uuids'

type Pair = readonly [from: ListElement, to: ListElement]
interface Copying {
  from: ListRules
  to: ListRules
  /** Which field's values go to which field. Both have the same type. */
  fields: readonly Pair[]
  /** The copies' uuids, by those of the originals. */
  uuids: ReadonlyMap<string, string>
  by: EntryOrigin['by']
  ownValues(entry: ListEntry): Partial<EntryRecord> & Pick<EntryRecord, 'sortOrder'>
  /** Besides those that it brings along. */
  findLeftValues?: ((entry: ListEntry) => EntryValues) | undefined
}

/** References among the entries are left out: they can only be made when all copies are there. */
function translateValues(pair: Pair): (entry: ListEntry) => EntryValues {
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
  const match = matchCategories(from, to)
  return entry => {
    // One without a counterpart stays behind. The field's default in its place would say what nobody said of this entry.
    const categories = uniq((entry[`${from.uuid}_categories`] ?? []).flatMap(id => match(id) ?? []))
    return { ...translate(entry), [`${to.uuid}_categories`]: categories }
  }
}

/** Writes the copies, and what they are to each other: none of them has a place in the tree yet. */
function writeCopies(step: EntryStep, copying: Copying, originals: readonly ListEntry[]): void {
  const { from, to, fields, uuids, by, ownValues, findLeftValues } = copying
  const write = openEntryWriter(step, to)
  const translators = fields.map(translateValues)
  const lists = { from: from.listId, to: to.listId }
  const withFiles = (lists.from !== lists.to && step.bringFiles?.(lists)) || (values => values)
  const fieldIds = new Map(fields.map(([own, theirs]) => [own.id, theirs.id]))
  for (const entry of originals) {
    const values: EntryValues = Object.assign({}, ...translators.map(translate => translate(entry)))
    const given = { checklists: entry.checklists, ...withFiles(values), ...findLeftValues?.(entry) }
    const copy = write(uuids.get(entry.uuid), given, ownValues(entry))
    step.noteOrigin?.(copy, { entry, by, fields: fieldIds })
  }
  for (const [own, theirs] of fields) {
    if (own === from.dependencies) for (const entry of originals) linkDependencies(step, copying, entry, own, theirs)
    if (own === from.tree?.element) for (const entry of originals) linkChildren(step, copying, entry, own)
  }
}

function linkDependencies(
  step: EntryStep,
  { from, to, uuids }: Copying,
  entry: ListEntry,
  own: ListElement,
  theirs: ListElement,
): void {
  // A duplicate waits for the same entries as its original, unless these were copied, too.
  const translate = (uuid: string) => uuids.get(uuid) ?? (from.listId === to.listId ? uuid : [])
  const references = (entry[`${own.uuid}_references`] ?? []).flatMap(translate)
  if (references.length === 0) return
  const tags = Object.entries(entry[`${own.uuid}_tags`] ?? {}).flatMap(([uuid, tag]) =>
    [translate(uuid)].flat().map(translated => [translated, tag]),
  )
  const values = {
    ...toValue(`${theirs.uuid}_references`, references),
    ...toValue(`${theirs.uuid}_tags`, Object.fromEntries(tags)),
  }
  changeValues(step, to, getEntry(step, to.listId, uuids.get(entry.uuid) as string), values)
}

function linkChildren(step: EntryStep, { to, uuids }: Copying, entry: ListEntry, own: ListElement): void {
  const children = (entry[`${own.uuid}_references`] ?? []).flatMap(uuid => uuids.get(uuid) ?? [])
  if (!to.tree || children.length === 0) return
  const copy = getEntry(step, to.listId, uuids.get(entry.uuid) as string)
  const references = findEntries(step, to.listId, children).map(child => getReferenceInList(child, to.taskData))
  writeEntry(step, copy, withReferences(copy, to.tree, references))
}

interface EntriesToCopy {
  listId: number
  listEntryUuids: readonly string[]
  /** Where store and server shall make the same copies: see `makeUuidsFrom`. */
  makeUuid?: () => string
}

export interface CopyInList extends EntriesToCopy {
  /** From an entry to its copy. Others are named here. */
  listEntryUuidMap?: Readonly<Record<string, string>> | undefined
}

/** Duplicates entries with all that lies below them. Each stands right behind its original. */
export function copyEntries(
  step: EntryStep,
  { listId, listEntryUuids, listEntryUuidMap = {}, makeUuid = createUUID }: CopyInList,
): ListEntry[] {
  const rules = readRules(step, listId)
  const { tree } = rules
  const named = findEntries(step, listId, listEntryUuids)
  const tops = tree ? findTops(tree, named) : named
  const originals = tree ? tops.flatMap(entry => [entry, ...getAllChildrenOfListEntry(step, tree, entry)]) : named
  const uuids = new Map(originals.map(({ uuid }) => [uuid, listEntryUuidMap[uuid] ?? makeUuid()]))
  const copyOf = ({ uuid }: ListEntry) => getEntry(step, listId, uuids.get(uuid) as string)
  // The same number: of two that share one the newer stands behind.
  const ownValues = ({ sortOrder }: ListEntry) => ({ sortOrder })
  writeCopies(
    step,
    { from: rules, to: rules, fields: rules.elements.map(element => [element, element]), uuids, by: 'copy', ownValues },
    originals,
  )

  if (tree) {
    const roots = tops.filter(entry => !placeBeside(step, tree, entry, copyOf(entry)))
    placeBranches(step, tree, uuidsOf(roots.map(copyOf)))
  }
  return originals.map(copyOf)
}

function placeBranches(step: EntryStep, tree: SubentryTree, roots: readonly string[]): void {
  // What lies below them must not be taken for roots itself.
  settleBelowAll(step, tree, roots)
  settleRoots(step, tree, roots)
}

/** False for a root. */
function placeBeside(step: EntryStep, tree: SubentryTree, original: ListEntry, copy: ListEntry): boolean {
  const parent = findParent(step, tree, original)
  if (!parent || parent.deprecated_at) return false
  addChildren(step, tree, parent, [copy], (parent[tree.references] ?? []).indexOf(original.uuid) + 1)
  return true
}

export interface MoveToList extends EntriesToCopy {
  targetListId: number
  listEntryUuidMap?: Readonly<Record<string, string>> | null
  suggestionsMap?: Readonly<Record<string, string | null>> | null
  /** Moves the entries: these here are archived. Else they are copied. */
  deprecateSourceEntries?: boolean
  /** Values go neither from nor to a field that is hidden from the person. */
  isSeen?(element: ListElement): boolean
  /** Nor does what lies below an entry, or was left in the other list, and is hidden from them: its copy would be theirs. */
  sees?(entry: ListEntry): boolean
}

/** All that lies below the entries, without hidden branches. */
function findSeenBelow(
  step: EntryStep,
  tree: SubentryTree,
  entries: readonly ListEntry[],
  sees: (entry: ListEntry) => boolean,
): ListEntry[] {
  const below = getAllChildrenOfListEntry(step, tree, ...entries).filter(entry => !entry.deprecated_at)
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

export function moveEntriesToList(step: EntryStep, move: MoveToList): ListEntry[] {
  const {
    listId,
    listEntryUuids,
    targetListId,
    listEntryUuidMap,
    suggestionsMap,
    deprecateSourceEntries = false,
    makeUuid = createUUID,
    sees = () => true,
  } = move
  const from = readRules(step, listId)
  const to = readRules(step, targetListId)
  const fields = pairFields(from, to, suggestionsMap).filter(pair =>
    pair.every(element => move.isSeen?.(element) ?? true),
  )
  const named = findEntries(step, listId, listEntryUuids).filter(entry => !entry.deprecated_at)
  /** Where the other list has a field for them, subentries go along. */
  const tree = fields.some(([own]) => own === from.tree?.element) ? from.tree : undefined
  const below = tree ? findSeenBelow(step, tree, named, sees) : []
  const originals = [...named, ...below].sort(compareOrder)
  const uuids = new Map(named.map(({ uuid }) => [uuid, listEntryUuidMap?.[uuid] ?? makeUuid()]))
  if (tree) nameCopiesBelow(step, tree, below, uuids)
  const ownValues = (entry: ListEntry) => ({
    sortOrder: entry.sortOrder,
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
  const returning = deprecateSourceEntries
    ? findReturning(step, { entries: originals, to, fields, isSeen: move.isSeen, sees })
    : undefined
  writeCopies(step, { from, to, fields, uuids, by, ownValues, findLeftValues: returning?.findLeftValues }, originals)
  returning?.takeOver(uuids)

  const copies = originals.map(({ uuid }) => uuids.get(uuid) as string)
  if (to.tree) {
    const { tree } = to
    const children = new Set(findEntries(step, targetListId, copies).flatMap(copy => copy[tree.references] ?? []))
    const roots = copies.filter(uuid => !children.has(uuid))
    placeBranches(step, tree, roots)
  }
  if (deprecateSourceEntries) {
    if (from.tree) leaveChildren(step, from.tree, originals)
    // What the other list has no field for stays here: others refer to these entries on, and find the way by them.
    const removeEntriesFromReferences = fields.filter(pair => isAlike(...pair)).map(([own]) => own)
    archiveEntries(step, { listId, listEntryUuids: uuidsOf(originals), removeEntriesFromReferences })
    // Whoever has it open, or comes by an old link, finds the way.
    for (const { uuid } of originals) {
      const movedTo = { listId: targetListId, uuid: uuids.get(uuid) as string }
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
      ([own, other]) => own.elementcategory === other.elementcategory,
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
  (typeNameOf(own) !== 'References' || own.elementData?.childListUUID === other.elementData?.childListUUID)
