/** What somebody is told of once the server has answered, where it made something else of their changes than they saw. */
import { groupBy, uniq } from 'es-toolkit'
import type { ListEntry, ReplacedInEntry } from '#contract/entries'
import type { LostValue, QueuedAction, StoreEvent } from '#contract/store'
import type { SavedView } from '#contract/views'
import { makeValueWriter } from '#shared/exchange/write-values'
import type { Data, Replaced } from '../interfaces'
import { findManner } from './describe-change'
import { nameSome } from './name-some'
import type { SaveResult } from './save'
import { findWrittenIntoArchive } from './written-into-archive'

function findLost(data: Data, replaced: ReplacedInEntry): LostValue[] {
  const { listId, uuid, displayString, replacedText, replacedValues = {} } = replaced
  const entry = displayString ?? ''
  const text = replacedText ? [{ field: '', entry, value: replacedText, place: { listId, uuid } }] : []
  const fieldUuids = uniq(Object.keys(replacedValues).map(name => name.slice(0, name.indexOf('_'))))
  const values = fieldUuids.flatMap(fieldUuid => {
    const field = data.get('LIST_ELEMENT', { listId, uuid: fieldUuid })
    const value = field && makeValueWriter(field, findManner(data))(replacedValues as ListEntry)
    // A colleague who had emptied the field has written nothing that is missing now.
    return value ? [{ field: field.name, entry, value, place: { listId, uuid, fieldUuid } }] : []
  })
  return [...text, ...values]
}

/** What colleagues had entered. Of many entries one notice tells: for each field that holds one value, and for all texts. */
function findReplaced(data: Data, replaced: readonly Replaced[]): StoreEvent[] {
  const named = replaced.flatMap(each => ('replacedName' in each ? each : []))
  const byField = groupBy(
    replaced.flatMap(each => ('replacedName' in each ? [] : findLost(data, each))),
    ({ place }) => place?.fieldUuid ?? '',
  )
  const ofFields = Object.entries(byField).map(([fieldUuid, lost]): StoreEvent => {
    const joined: LostValue = {
      field: lost[0]?.field ?? '',
      entry: nameSome(lost.map(({ entry }) => entry)),
      value: lost.map(({ value }) => value).join(fieldUuid ? ', ' : '\n'),
    }
    const workerErrorType = fieldUuid ? 'VALUE_REPLACED' : 'TEXT_REPLACED'
    return { name: 'workerError', workerErrorType, data: lost.length === 1 ? lost[0] : joined }
  })
  const ofNames = named.map(({ name, replacedName }): StoreEvent => {
    const data: LostValue = { field: '', entry: name, value: replacedName }
    return { name: 'workerError', workerErrorType: 'NAME_REPLACED', data }
  })
  return [...ofFields, ...ofNames]
}

/** Nobody brings back a view or a saved filter: what somebody else changed in it unseen went with it. */
function findGoneViews(actions: readonly QueuedAction[], result: unknown): StoreEvent[] {
  const { deprecated_at, name } = (result ?? {}) as Partial<SavedView>
  const isChange = actions.some(({ action }) => /^UPDATE_(LIST|WORKSPACE|USER)_(VIEW|FILTER)$/.test(action))
  return isChange && deprecated_at ? [{ name: 'workerError', workerErrorType: 'VIEW_GONE', data: { name } }] : []
}

/** `data`: with the server's answer. `result`: that answer, where it was one action's. */
export function findNotices(
  data: Data,
  actions: readonly QueuedAction[],
  { result, replaced = [] }: Pick<SaveResult, 'result' | 'replaced'>,
): StoreEvent[] {
  return [
    ...findReplaced(data, replaced),
    ...findGoneViews(actions, result),
    ...findWrittenIntoArchive(data, actions).map(
      lost => ({ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data: lost }) as const,
    ),
  ]
}
