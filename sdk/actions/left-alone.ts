/**
 * What an undo, or what brings a change back, left alone because somebody else had decided on it since: the user is told
 * once of all these entries.
 */
import { difference, intersection, isEqual } from 'es-toolkit'
import { baseOf, withoutBase } from '#contract/base'
import type { PayloadOf } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import type { ChangedSince, QueuedAction } from '#contract/store'
import type { SavedView } from '#contract/views'
import { isLeftToOthersIn } from '#shared/elements/change-settings'
import { keyOfBulk } from '#shared/entries/bulk'
import { isAtTarget } from '#shared/entries/move-in-tree'
import { baseOfMove, isRightBehindAnchor } from '#shared/entries/reorder'
import { toValue } from '#shared/entries/rules'
import { isDecided } from '#shared/entries/update'
import { hasChange } from '#shared/text/join-texts'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'
import { findLeft, type Move } from '#shared/utils/row'
import { isLeftToOthersIn as isViewLeftToOthers } from '#shared/views/change-view'
import { isMapLeftToOthers } from '#shared/views/join-maps'
import type { Data } from '../interfaces'
import { entryData } from './entry-data'
import { actedOf, type Handlers } from './handlers'
import { nameSome } from './name-some'
import type { RowItem } from './rows'

export const isEmpty = (value: unknown) => !value || (Array.isArray(value) && !value.length)
/** The server writes moments in its own way. */
export const isSame = (one: unknown, other: unknown): boolean =>
  isEqual(one, other) || (typeof one === 'string' && Date.parse(one) === Date.parse(String(other)))

/** Of several labels the own ones. */
function isTakenBack(began: unknown, former: unknown, stored: unknown): boolean {
  if (isSame(former, stored) || (isEmpty(former) && isEmpty(stored))) return true
  const [made, before, held] = [began ?? [], former ?? [], stored ?? []]
  if (![made, before, held].every(Array.isArray)) return false
  const [added, removed] = [difference(made as [], before as []), difference(before as [], made as [])]
  return !intersection(added, held as []).length && !difference(removed, held as []).length
}

/** A text was joined with it, unless a colleague had changed the same words. These can stand whole among changed tags. */
function isTextLeft(...values: [began: unknown, former: unknown, stored: unknown]): boolean {
  const texts = values.map(text => String(text ?? '')) as [string, string, string]
  const words = texts.map(text => (isMarkup(text) ? withoutMarkup(text) : text)) as typeof texts
  return !hasChange(...texts) || (words[0] !== words[1] && !hasChange(...words))
}

/** An entry, and for some of its values what may stand there now. */
interface WantedValues {
  listId: number
  uuid: string
  values: readonly (readonly [name: string, ...values: unknown[]])[]
  /** What the undone change had made of them. */
  seen: EntryValues
}

function findWanted(data: Data, { action, identifiers, payload: sent }: QueuedAction): WantedValues[] {
  const { listId, uuid } = identifiers as { listId: number; uuid: string }
  const payload: unknown = sent
  if (action === 'UPDATE_LIST_ENTRY') {
    const { values: seen, undoes } = baseOf<EntryValues>(payload as object)
    const values = Object.entries(withoutBase(payload as object))
    return undoes && seen ? [{ listId, uuid, values: values.filter(([name]) => name in seen), seen }] : []
  }
  if (action === 'REORDER_LIST_ENTRY') {
    const { valuesX, valuesY } = payload as PayloadOf<'REORDER_LIST_ENTRY'>
    const { values: seen, undoes } = baseOfMove(payload as object)
    return undoes && seen
      ? [{ listId, uuid, values: Object.keys(seen).map(name => [name, valuesX, valuesY] as const), seen }]
      : []
  }
  if (action !== 'BULK_ACTION_LIST_ENTRIES') return []
  const { listElementId, listEntryUuids, value } = payload as PayloadOf<'BULK_ACTION_LIST_ENTRIES'>
  const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(({ id }) => id === listElementId)
  const { values: seen = {}, undoes } = baseOf<Record<string, unknown>>(payload as object)
  if (!undoes || !element) return []
  const key = keyOfBulk(element)
  return (listEntryUuids as string[]).map(each => ({
    listId,
    uuid: each,
    values: [[key, value]],
    seen: toValue(key, (seen[each] ?? null) as null),
  }))
}

/**
 * Of what somebody made, or archived for what it was, that stays on which others have worked since; of what they archived,
 * that which others have archived, too.
 */
function findStillThere(data: Data, { action, identifiers, payload: sent }: QueuedAction): ListEntry[] {
  const payload: unknown = sent
  if (action !== 'DEPRECATE_LIST_ENTRIES' && action !== 'RESTORE_LIST_ENTRIES') return []
  const { undoes, until } = baseOf(payload as object)
  if (!undoes && !until) return []
  const { listId } = identifiers as { listId: number }
  const { listEntryUuids } = payload as PayloadOf<typeof action>
  const named = (listEntryUuids as string[]).map(uuid => data.get('LIST_ENTRY', { listId, uuid }))
  const isArchiving = action === 'DEPRECATE_LIST_ENTRIES'
  return named.filter(entry => entry !== undefined && Boolean(entry.deprecated_at) !== isArchiving) as ListEntry[]
}

/** Of lists, folders and views: the names of those that others have named, moved or set up anew. */
function findLeftPlaces(data: Data, { action, resource, identifiers, payload: sent }: QueuedAction): string[] {
  const payload = (sent ?? {}) as Record<string, unknown>
  if (action === 'UPDATE_LIST_ELEMENT') {
    const field = baseOf(payload).undoes && data.get('LIST_ELEMENT', identifiers as { listId: number; uuid: string })
    return field && isLeftToOthersIn(field, payload) ? [field.name] : []
  }
  if (action === 'UPDATE_MINDMAP') {
    const field = baseOf(payload).undoes && data.get('LIST_ELEMENT', identifiers as { listId: number; uuid: string })
    return field && isMapLeftToOthers(field.elementData?.mindmapData, payload as never) ? [field.name] : []
  }
  const { values, undoes } = baseOf<Record<string, unknown>>(payload)
  const isOfEntries = resource === 'LIST_ENTRY' || resource === 'LIST_ENTRIES'
  if (!undoes || !values || isOfEntries) return []
  if (resource.endsWith('VIEW')) {
    const view = data.get(resource, identifiers as never) as SavedView | undefined
    return view && isViewLeftToOthers(view, payload) ? [view.name] : []
  }
  const held =
    typeof payload.listId === 'number'
      ? data.get('LIST', { id: payload.listId })
      : data.get(resource, identifiers as never)
  const { elementData, publicAccess, ...others } = (held ?? {}) as Record<string, unknown>
  const roleId = (publicAccess as List['publicAccess'])?.roleId
  const record: Record<string, unknown> | null = held ? { ...others, ...(elementData as object), roleId } : null
  const isLeft = (made: object, wanted: Record<string, unknown>, stored: Record<string, unknown>): boolean =>
    Object.keys(made).some(name =>
      name === 'settings'
        ? isLeft(made[name as never] as object, wanted[name] as typeof wanted, (stored[name] ?? {}) as typeof wanted)
        : !isSame(wanted[name] ?? null, stored[name] ?? null),
    )
  return record && isLeft(values, payload, record) ? [String(record.name ?? '')] : []
}

/** Lists, folders and fields that others have worked on since they came back, or have archived, too. */
function findLeftInPlace(
  data: Data,
  { action, resource, identifiers, payload }: QueuedAction,
  result: unknown,
): string[] {
  const [, way] = /^(DEPRECATE|RESTORE)_(?:LIST|WORKSPACE|LIST_ELEMENT)$/.exec(action) ?? []
  if (!way || !baseOf((payload ?? {}) as object).undoes) return []
  const isArchiving = way === 'DEPRECATE'
  // Archived lists and folders are not held here.
  const place = (data.get(resource, identifiers as never) ?? (isArchiving ? null : result)) as Partial<List> | null
  return place && Boolean(place.deprecated_at) !== isArchiving ? [place.name ?? ''] : []
}

/** Of an order that people make by hand: what others have moved since. */
function findLeftInRow(data: Data, action: QueuedAction, getHandler: Handlers['get']): string[] {
  const payload = (action.payload ?? {}) as Move
  const row = baseOf(payload).undoes && getHandler(action.action)?.getRow?.(data, actedOf(action))
  const left = row && (findLeft(row, payload) as RowItem | undefined)
  return left ? [left.name ?? ''] : []
}

/** A file that somebody else has given another name since. */
function findLeftFile(data: Data, { action, identifiers, payload }: QueuedAction): string[] {
  const change: unknown = payload
  if (action !== 'UPDATE_LIST_ENTRY_FILE' || !baseOf(change as object).undoes) return []
  const { elementUuid, fileId, updateParams } = change as PayloadOf<typeof action>
  const entry = data.get('LIST_ENTRY', identifiers as { listId: number; uuid: string })
  const files = (entry?.[`${elementUuid}_filesData`] ?? []) as StoredFile[]
  const { fileName = '' } = files.find(({ id }) => id === fileId) ?? {}
  return !fileName || fileName === (updateParams as Partial<StoredFile>).fileName ? [] : [fileName]
}

/** Entries that others have moved since, in the manual order or to another parent. */
function findMoved(data: Data, { action, identifiers, payload: sent }: QueuedAction): ListEntry[] {
  if (action !== 'REORDER_LIST_ENTRY' && action !== 'UPDATE_PATH_OF_LIST_ENTRY') return []
  const payload = (sent ?? {}) as object
  const entry = data.get('LIST_ENTRY', identifiers as { listId: number; uuid: string })
  if (!entry || !baseOf(payload).undoes) return []
  const { listId, uuid } = entry
  const move = { listId, uuid, ...payload }
  const isBack =
    action === 'REORDER_LIST_ENTRY'
      ? isRightBehindAnchor(entryData(data), move)
      : isAtTarget(entryData(data), move as never)
  return isBack ? [] : [entry]
}

/** `data`: with the server's answer. */
export function findLeftAlone(
  data: Data,
  actions: readonly QueuedAction[],
  getHandler: Handlers['get'],
  result?: unknown,
): ChangedSince | undefined {
  const found = actions.flatMap(action => [...findStillThere(data, action), ...findMoved(data, action)])
  const leftAlone = new Map(found.map(entry => [entry.uuid, entry]))
  for (const { listId, uuid, values, seen } of actions.flatMap(action => findWanted(data, action))) {
    const entry = data.get('LIST_ENTRY', { listId, uuid })
    const elements = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
    const isLeft = ([name, ...wanted]: readonly [string, ...unknown[]]) => {
      const [began, stored] = [seen, entry].map(
        values => (values as EntryValues | undefined)?.[name as keyof EntryValues],
      )
      if (name.endsWith('_text')) return isTextLeft(began, wanted[0], stored)
      return isDecided(elements, name) && !wanted.some(value => isTakenBack(began, value, stored))
    }
    if (entry && values.some(isLeft)) leftAlone.set(uuid, entry)
  }
  const places = actions.flatMap(action => [
    ...findLeftPlaces(data, action),
    ...findLeftFile(data, action),
    ...findLeftInPlace(data, action, result),
    ...findLeftInRow(data, action, getHandler),
  ])
  const titles = [...Array.from(leftAlone.values(), ({ displayString }) => displayString), ...places]
  return titles.length ? { count: titles.length, entries: nameSome(titles) } : undefined
}
