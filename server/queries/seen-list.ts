/**
 * A list as the shared answers read it: only what this person sees takes part in a filter, an order, a search or a sum.
 */
import { isMainThread } from 'node:worker_threads'
import { once, uniq } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ReadableList } from '#shared/queries/readable-list'
import { Allowance } from '#shared/utils/effort'
import { readerOf } from '../accounts/people'
import { openForReading, prepareList } from '../entries/answers'
import { heldLists } from '../entries/held-lists'
import { findVisibleList, type VisibleList } from '../entries/visible-list'
import { findRight, listTarget, permits, type ReadContext, type Right } from '../rights/rights'
import type { Database } from '../runtime'
import { readTagAssignments } from '../tags/tags'

export interface SeenList extends ReadableList {
  readonly sight: VisibleList
}

/** One answer never holds more. */
export const maxEntriesPerPage = 10_000

const limitsOf = (right: Right | undefined) =>
  permits(right, 'getListEntries')
    ? { elements: right?.elementRestrictions ?? undefined, entries: right?.entryRestrictions ?? undefined }
    : null

/** Remembers each, since what it shows of other entries may change before the entry does. */
function seeEachOnce({ sees, show }: VisibleList): (entry: ListEntry) => ListEntry | undefined {
  const seen = new WeakMap<ListEntry, ListEntry | undefined>()
  return entry => {
    if (!seen.has(entry)) seen.set(entry, sees(entry) ? show(entry) : undefined)
    return seen.get(entry)
  }
}

/** A fifth of a second of the main thread, where the reader's can take over. There only long questions wait for it. */
const maxStepsIn = (database: Database) => (isMainThread && database.location() ? 2_000_000 : 50_000_000)
/** Of the question that is being answered. */
const allowance = new Allowance()

function toSeenList(from: ReadContext, sight: VisibleList): SeenList {
  const mostSteps = maxStepsIn(from.database)
  allowance.renew(mostSteps)
  const { list, elements, right } = sight
  const referencedIds = uniq(elements.flatMap(({ elementData }) => elementData?.childList?.id ?? []))
  const own = limitsOf(right)
  const ofReferenced = referencedIds.map(id => limitsOf(findRight(from, listTarget(id))))
  const isAllSeen = own && !own.elements && !own.entries && ofReferenced.every(limits => limits && !limits.entries)
  const makeSee = () => (isAllSeen ? (entry: ListEntry) => entry : seeEachOnce(sight))
  const limits = JSON.stringify([own, ofReferenced])
  return {
    sight,
    listId: list.listId,
    elements,
    currentUser: readerOf(from.caller),
    getUserTagAssignments: once(() => readTagAssignments(from.database, from.caller.user?.id, list.listId)),
    bind: ask => allowance.bind(ask),
    values: () => (isAllSeen ? list.values() : [...list.values()].filter(sight.sees).map(sight.show)),
    keep(key, choose) {
      allowance.renew(mostSteps)
      return list.keep(limits + key, () => ({ ...choose(), see: makeSee() }))
    },
  }
}

export const openSeenList = async (from: ReadContext, listAllId: AllId): Promise<SeenList> =>
  toSeenList(from, openForReading(from, await prepareList(from, listAllId)))

/** Views go on naming lists that their reader has lost: those are left out. */
export async function openSeenLists(from: ReadContext, listIds: readonly number[]): Promise<SeenList[]> {
  const readable = uniq(listIds).filter(listId => permits(findRight(from, listTarget(listId)), 'getListEntries'))
  for (const listId of readable) await heldLists(from.database).prepare(listId)
  // Only now, so that all are of one moment.
  return readable.flatMap(listId => findVisibleList(from, listId) ?? []).map(sight => toSeenList(from, sight))
}

/** Entries as they go out. */
export function showEntries(lists: readonly SeenList[], entries: readonly ListEntry[]): ListEntry[] {
  const sights = new Map(lists.map(({ listId, sight }) => [listId, sight]))
  return entries.map(entry => (sights.get(entry.listId) as VisibleList).show(entry))
}
