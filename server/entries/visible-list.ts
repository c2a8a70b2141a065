/** What somebody sees of a list's entries. Whatever is answered, searched, filtered or counted goes through here. */
import { memoize, omit, once } from 'es-toolkit'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { getMinimalEntryForReferencesSort } from '#shared/entries/references'
import { TavrikError } from '#shared/errors/errors'
import { seesElement } from '#shared/lists/sees-element'
import { readerOf } from '../accounts/people'
import { readArchivedElements } from '../elements/elements'
import { getRecord } from '../lists/records'
import { findRight, listTarget, permits, type ReadContext, type Right } from '../rights/rights'
import { type HeldList, heldLists } from './held-lists'
import { hasMovedOutOfReadScope } from './put-out-of-sight'
import { findRestrictionTest } from './restriction-tests'
import { isTooHeavy } from './restriction-weight'

export interface VisibleList {
  readonly right: Right
  readonly list: HeldList
  readonly elements: readonly ListElement[]
  readonly elementsByUuid: Readonly<Record<string, ListElement>>
  sees(entry: ListEntry): boolean
  /** Also what somebody who may only write has written: they go on with it. */
  knows(entry: ListEntry): boolean
  /** An entry to be changed; throws for what is out of this person's reach. */
  getEntry(uuid: string): ListEntry
  /** The entry without what is hidden from this person. */
  show(entry: ListEntry): ListEntry
}

export function findVisibleList(from: ReadContext, listId: number): VisibleList | undefined {
  const right = findRight(from, listTarget(listId))
  return right && openSight(from, right, heldLists(from.database).open(listId))
}

/** The same of a list that is open already: in the middle of a change it must not be opened anew. */
export function findReadScope(
  from: ReadContext,
  list: HeldList,
  reach?: Parameters<typeof findRight>[2],
): VisibleList | undefined {
  const right = findRight(from, listTarget(list.listId), reach)
  return right && openSight(from, right, list)
}

function openSight(from: ReadContext, right: Right, list: HeldList): VisibleList {
  const elements = right.elementRestrictions
    ? list.elements.filter(element => seesElement(right, element))
    : list.elements
  const elementsByUuid =
    elements === list.elements
      ? list.elementsByUuid
      : Object.fromEntries(elements.map(element => [element.uuid, element]))
  const sees = compileSees(from, right, list)
  const { user } = from.caller
  const isOwn = (entry: ListEntry) =>
    user !== undefined && !permits(right, 'getListEntries') && entry.created_by === user.id
  const knows = (entry: ListEntry) => sees(entry) || isOwn(entry)
  const getEntry = (uuid: string) => {
    const entry = list.get(uuid)
    if (!entry || !(knows(entry) || hasMovedOutOfReadScope(from, right, entry)))
      throw new TavrikError('NOT_FOUND', 'There is no such entry')
    return entry
  }
  const getShow = once(() => compileShow(from, right, list, elements, knows))
  return { right, list, elements, elementsByUuid, sees, knows, getEntry, show: entry => getShow()(entry) }
}

export function getVisibleList(from: ReadContext, listId: number): VisibleList {
  const sight = findVisibleList(from, listId)
  if (!sight) throw new TavrikError('NOT_FOUND')
  return sight
}

/** The entry as this person sees it, if they do. */
export function readSeen(
  from: ReadContext,
  { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>,
): ListEntry | undefined {
  const sight = findVisibleList(from, listId)
  const entry = sight?.list.get(uuid)
  return entry && sight?.sees(entry) ? sight.show(entry) : undefined
}

const compileSees = (from: ReadContext, right: Right, list: HeldList): VisibleList['sees'] =>
  permits(right, 'getListEntries') ? compileRestrictions(from, right, list) : () => false

/** What an access lets somebody see of the entries, if they may read the list at all. */
export function compileRestrictions(
  { database, caller }: ReadContext,
  { entryRestrictions }: Pick<Right, 'entryRestrictions'>,
  { listId, elementsByUuid }: HeldList,
): VisibleList['sees'] {
  const filter = entryRestrictions?.filter
  if (filter == null) return () => true
  if (typeof filter !== 'object' || isTooHeavy(database, listId, filter)) return () => false
  return findRestrictionTest(filter, {
    listElementsByUuid: elementsByUuid,
    currentUser: readerOf(caller),
    userTagAssignments: [],
  })
}

/** Of the entries of the list itself. */
export const seesSomeOnly = (right: Right): boolean =>
  Boolean(right.entryRestrictions) || !permits(right, 'getListEntries')

type Showing = (entry: ListEntry) => ListEntry
function compileShow(
  from: ReadContext,
  right: Right,
  list: HeldList,
  elements: readonly ListElement[],
  knows: VisibleList['knows'],
): Showing {
  // The values of archived fields are still there.
  const archived = readArchivedElements(from.database, list.listId)
  const held = [...elements, ...archived]
  const references = held.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.References.id)
  const steps: Showing[] = []
  if (right.elementRestrictions)
    steps.push(compileHiding([...list.elements, ...archived].filter(element => !seesElement(right, element))))
  if (references.length) steps.push(compileReferences(from, references))
  if (seesSomeOnly(right)) steps.push(compileNeighbours(list, held, knows))
  return entry => steps.reduce((shown, step) => step(shown), entry)
}

function compileHiding(elements: readonly ListElement[]): Showing {
  const hidden = new Set(elements.map(({ uuid }) => uuid))
  const isSeen = (key: string) => !hidden.has(key.slice(0, key.indexOf('_')))
  return entry => {
    const shown = Object.fromEntries(Object.entries(entry).filter(([key]) => isSeen(key))) as unknown as ListEntry
    const { movedTo } = shown
    return movedTo?.leftFields ? { ...shown, movedTo: omit(movedTo, ['leftFields']) } : shown
  }
}

/** Titles of other lists are told to those only who see the entries there, and as they are now. */
function compileReferences(from: ReadContext, elements: readonly ListElement[]): Showing {
  const sights = new Map<number, VisibleList | undefined>()
  /** Whoever could open the list before it was archived is told since when it is. */
  const findArchived = memoize((listId: number) => {
    const isMember = findRight(from, listTarget(listId), { evenIfArchived: true })
    const { deprecated_at } = isMember ? getRecord(from.database, 'lists', listId) : {}
    return deprecated_at ? { deprecated_at } : undefined
  })
  const show = ({ listId, uuid }: EntryReference): EntryReference => {
    if (!sights.has(listId)) sights.set(listId, findVisibleList(from, listId))
    const sight = sights.get(listId)
    const entry = sight?.list.get(uuid)
    if (entry && sight?.sees(entry)) return getMinimalEntryForReferencesSort(entry)
    return { listId, uuid, ACCESS_DENIED: true, ...(!sight && findArchived(listId)) }
  }
  return showingCopies(elements, show)
}

/** Subentries and predecessors are entries of the list itself, of which this person sees only some. */
function compileNeighbours(list: HeldList, elements: readonly ListElement[], knows: VisibleList['knows']): Showing {
  const { Subentries, Dependencies } = elementcategoriesByName
  const within = elements.filter(
    ({ elementcategory }) => elementcategory === Subentries.id || elementcategory === Dependencies.id,
  )
  return showingCopies(within, copy => {
    const entry = list.get(copy.uuid)
    return entry && knows(entry) ? copy : { listId: copy.listId, uuid: copy.uuid, ACCESS_DENIED: true }
  })
}

/** What such fields show of other entries. */
export function showingCopies(
  elements: readonly ListElement[],
  show: (copy: EntryReference) => EntryReference,
): Showing {
  const keys = elements.map(({ uuid }) => `${uuid}_references_sort` as const)
  return entry => {
    const filled = keys.filter(key => entry[key]?.length)
    return filled.length ? { ...entry, ...Object.fromEntries(filled.map(key => [key, entry[key]?.map(show)])) } : entry
  }
}
