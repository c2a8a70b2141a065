/**
 * What somebody sees of what happened. Nothing of a field or an entry that is hidden from them, nor how many entries
 * changed at once where some are; and of other entries and lists only the titles that they may read there.
 */
import { memoize } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { authorFieldsOf } from '#shared/activities/comments'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { WhereClause } from '#shared/filters/chat-activities'
import { textEllipsis } from '#shared/formats/entries'
import { seesElement } from '#shared/lists/sees-element'
import { heldLists, makePersonReader } from '../entries/held-lists'
import { getVisibleList } from '../entries/visible-list'
import { findSeenEmail } from '../organizations/known-emails'
import { findRight, listTarget, permits, type ReadContext, type Right, workspaceTarget } from '../rights/rights'
import { findReceivers, isChatMessage } from './message-receivers'
import { partOfBulk } from './records'

const { LIST_ENTRY } = activityTypes.CREATED_IN

/** Somebody's part in one list. Its entries are read only where restrictions ask for that. */
export interface Reach {
  right: Right
  hiddenElementIds: number[]
  /** Absent where they see all. */
  someEntries?: {
    sees(entry: ListEntry): boolean
    has(uuid: string | null | undefined): boolean
    findIds(): number[]
  }
}

function findReach(from: ReadContext, listId: number): Reach | undefined {
  const right = findRight(from, listTarget(listId))
  if (!right) return undefined
  const elements = right.elementRestrictions
    ? from.database
        .prepare('SELECT id, isPrimary, elementcategory, deprecated_at FROM elements WHERE listId = ?')
        .all(listId)
    : []
  const hiddenElementIds = (elements as ListElement[])
    .filter(element => !seesElement(right, element))
    .map(({ id }) => id)
  if (!right.entryRestrictions) return { right, hiddenElementIds }
  const { list, sees } = getVisibleList(from, listId)
  const has = (uuid: string | null | undefined) => {
    const entry = list.get(uuid ?? '')
    return entry !== undefined && sees(entry)
  }
  return {
    right,
    hiddenElementIds,
    someEntries: { sees, has, findIds: () => [...list.values()].filter(sees).map(({ id }) => id as number) },
  }
}

/** What an activity or a notification is about. */
export interface ActivitySubject extends Pick<Activity, 'listId' | 'workspaceId' | 'elementId' | 'isBulk'> {
  listEntryUUID?: string | null
}
export interface ActivityPlaces {
  listIds?: readonly number[]
  /** Their own activities, without those of their lists. */
  workspaceIds?: readonly number[]
  /** Only what is about this one. */
  entry?: { id?: number }
}

const among = (column: string) => `${column} IN (SELECT value FROM json_each(?))`

function wherePlaced(listIds: number[], workspaceIds: number[]): WhereClause {
  // Asked like this, the index gives the order too.
  if (listIds.length === 1 && !workspaceIds.length) return { conditions: ['listId = ?'], values: [...listIds] }
  if (workspaceIds.length === 1 && !listIds.length)
    return { conditions: ['listId IS NULL AND workspaceId = ?'], values: [...workspaceIds] }
  return {
    conditions: [`(${among('listId')} OR listId IS NULL AND ${among('workspaceId')})`],
    values: [JSON.stringify(listIds), JSON.stringify(workspaceIds)],
  }
}

interface NamedList {
  name?: string
  shortId?: string
}
interface ChangedReferences {
  references?: ValueChange
  /** Of an entry that was moved. */
  listFrom?: NamedList
  listTo?: NamedList
}

export type ActivityReadScope = ReturnType<typeof openActivityReadScope>

/** For one request: it remembers the rights that it has looked up. */
export function openActivityReadScope(from: ReadContext) {
  const reachOf = memoize((listId: number) => findReach(from, listId))
  const rightInWorkspace = memoize((workspaceId: number) => findRight(from, workspaceTarget(workspaceId)))
  const readPerson = makePersonReader(from.database)
  const findEmail = memoize((userId: number) => findSeenEmail(from, userId))
  const readsList = (listId: number) => permits(reachOf(listId)?.right, 'getListActivities')
  const readsWorkspace = (workspaceId: number) => permits(rightInWorkspace(workspaceId), 'getWorkspaceActivities')

  function sees({ listId, workspaceId, elementId, isBulk, listEntryUUID }: ActivitySubject): boolean {
    if (!listId) return Boolean(workspaceId && readsWorkspace(workspaceId))
    if (!readsList(listId)) return false
    const { hiddenElementIds, someEntries } = reachOf(listId) as Reach
    if (elementId && hiddenElementIds.includes(elementId)) return false
    return !someEntries || (listEntryUUID ? someEntries.has(listEntryUUID) : !isBulk)
  }

  /** The same, asked of the table. */
  function whereSeen(places: ActivityPlaces): WhereClause {
    const listIds = places.listIds?.filter(readsList) ?? []
    const workspaceIds = places.workspaceIds?.filter(readsWorkspace) ?? []
    const reaches = listIds.map(listId => ({ listId, ...(reachOf(listId) as Reach) }))
    const hidden = reaches.flatMap(({ hiddenElementIds }) => hiddenElementIds)
    const narrowed = reaches.filter(({ someEntries }) => someEntries)
    const narrowedIds = narrowed.map(({ listId }) => listId)
    const where = wherePlaced(listIds, workspaceIds)
    const add = (condition: string, ...ids: (number | number[])[]) => {
      where.conditions.push(condition)
      where.values.push(...ids.map(each => (Array.isArray(each) ? JSON.stringify(each) : each)))
    }
    if (places.entry) add('listEntryId = ?', places.entry.id as number)
    // Whoever is not told of many entries at once reads of those in sight one by one.
    else if (narrowed.length) add(`(isBulk != ${partOfBulk} OR ${among('listId')})`, narrowedIds)
    else add(`isBulk != ${partOfBulk}`)
    if (hidden.length) add(`(elementId IS NULL OR NOT ${among('elementId')})`, hidden)
    if (narrowed.length) {
      const entryIds = narrowed.flatMap(({ someEntries }) => someEntries?.findIds() ?? [])
      add(
        `(listId IS NULL OR NOT ${among('listId')} OR ${among('listEntryId')} OR (created_in != ${LIST_ENTRY} AND NOT isBulk))`,
        narrowedIds,
        entryIds,
      )
    }
    return where
  }

  function seesEntry(listId: number, uuid: string): boolean {
    const reach = reachOf(listId)
    return permits(reach?.right, 'getListEntries') && (reach?.someEntries?.has(uuid) ?? true)
  }

  const showList = memoize(
    (list: NamedList): NamedList => {
      const found = from.database.prepare('SELECT id FROM lists WHERE shortId = ?').get(list.shortId ?? '')
      const { id } = (found ?? {}) as { id?: number }
      return id && findRight(from, listTarget(id), { evenIfArchived: true }) ? list : { name: textEllipsis }
    },
    { getCacheKey: ({ shortId, name }) => `${shortId} ${name}` },
  )

  function showChange(changedData: Activity['changedData']): Activity['changedData'] {
    const { references, listFrom, listTo } = (changedData ?? {}) as ChangedReferences
    if (listFrom && listTo) return { ...changedData, listFrom: showList(listFrom), listTo: showList(listTo) }
    if (!references) return changedData
    const { listId = 0 } = references
    const titles = (uuids: unknown, texts: string[] = []) =>
      texts.map((text, place) => {
        const uuid = (uuids as string[])[place] as string
        if (!seesEntry(listId, uuid)) return textEllipsis
        // Many are linked as soon as they are made, and named a moment later.
        return text || (heldLists(from.database).open(listId).get(uuid)?.displayString ?? '')
      })
    const valueFromAsStrings = titles(references.valueFrom, references.valueFromAsStrings)
    const valueToAsStrings = titles(references.valueTo, references.valueToAsStrings)
    return { references: { ...references, valueFromAsStrings, valueToAsStrings } }
  }

  /** Who has read a message is told to nobody but its author. */
  const isOwnMessage = (activity: Activity) =>
    activity.userId !== null && activity.userId === from.caller.user?.id && isChatMessage(activity)

  /** Also for what leaves this server, such as files, webhooks and pushes. */
  function showWithoutEmail(activity: Activity): Activity {
    const author = activity.userId === null ? undefined : readPerson(activity.userId)
    const changedData = showChange(activity.changedData)
    return {
      ...activity,
      ...(author && authorFieldsOf(author as Parameters<typeof authorFieldsOf>[0])),
      ...(changedData && { changedData }),
      ...(isOwnMessage(activity) && { receivers: findReceivers(from.database, activity) }),
    }
  }
  /** To this reader alone. */
  function show(activity: Activity): Activity {
    const author = activity.userId === null ? undefined : readPerson(activity.userId)
    const userEmail = author && findEmail(author.id as number)
    return { ...showWithoutEmail(activity), ...(userEmail && { userEmail }) }
  }

  return { reachOf, rightInWorkspace, readPerson, sees, seesEntry, whereSeen, show, showWithoutEmail, showChange }
}
