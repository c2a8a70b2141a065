/** What takes back a change that an activity tells of. */
import type { Activity, ValueChange } from '#contract/activities'
import type { Checklist, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'
import { keepBothTexts } from '#shared/text/join-texts'

const { TYPE, CREATED_IN } = activityTypes

interface ChecklistChange {
  checklist: Pick<Checklist, 'uuid' | 'name'>
  checklistItemsFrom: Checklist['items']
}

/** Files that were taken out of an entry may be gone for good. */
export function canBeUndone({ type, created_in, changedData, listEntryDeprecated_at }: Activity): boolean {
  if (created_in !== CREATED_IN.LIST_ENTRY || listEntryDeprecated_at || !changedData) return false
  if (type === TYPE.UPDATED_AT) return !('files' in changedData) && Object.keys(changedData).length > 0
  return type === TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS && 'checklistItemsFrom' in changedData
}

const dateKeys = ['date', 'hasTime', 'endDate', 'duration'] as const

/**
 * The values of the field as they were before. Of a text only the words of this change go back, as long as they are there:
 * what somebody has written beside them since stays.
 */
export function planValueUndo(
  { changedData }: Activity,
  { uuid }: Pick<ListElement, 'uuid'>,
  present: Partial<ListEntry> = {},
): EntryValues & { seen?: EntryValues } {
  const values = Object.entries((changedData ?? {}) as Record<string, ValueChange>).flatMap(
    ([key, { valueFrom, textTypeFrom = 'plain' }]): [string, unknown][] => {
      if (key === 'date') {
        const before = (valueFrom ?? {}) as Record<string, unknown>
        // Where there was no date, all that belongs to one goes.
        const keys = valueFrom ? Object.keys(before) : dateKeys
        return keys.map(dateKey => [dateKey, before[dateKey] ?? (dateKey === 'hasTime' ? false : null)])
      }
      const value: [string, unknown] = [key, valueFrom]
      return key === 'text' ? [value, ['textType', textTypeFrom]] : [value]
    },
  )
  const before = Object.fromEntries(values.map(([key, value]) => [`${uuid}_${key}`, value])) as EntryValues
  const { text } = (changedData ?? {}) as { text?: ValueChange }
  if (!text || text.textTypeFrom !== text.textTypeTo) return before
  const key = `${uuid}_text` as const
  const [began, theirs, ours] = [text.valueTo, present[key], text.valueFrom].map(value => String(value ?? ''))
  const isThere = keepBothTexts(began as string, theirs as string, ours as string) !== theirs
  return isThere ? { ...before, seen: { [key]: began } as EntryValues } : before
}

/** All checklists of the entry, with this one as it was. One that is gone comes back at the end. */
export function planChecklistUndo({ changedData }: Activity, present: readonly Checklist[]): Checklist[] {
  const { checklist, checklistItemsFrom: items } = changedData as ChecklistChange
  const before = { uuid: checklist.uuid, name: checklist.name, items }
  if (!present.some(({ uuid }) => uuid === before.uuid)) return [...present, before as Checklist]
  return present.map(each => (each.uuid === before.uuid ? { ...each, ...before } : each))
}
