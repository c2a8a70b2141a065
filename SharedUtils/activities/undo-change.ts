/** What takes back a change that an activity tells of. */
import { omit } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { Checklist, ChecklistsChange, EntryChange, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'

const { TYPE, CREATED_IN } = activityTypes

interface ChecklistChange {
  checklist: Pick<Checklist, 'uuid' | 'name'>
  checklistItemsFrom: Checklist['items']
  checklistItemsTo: Checklist['items']
}

/** Files that were taken out of an entry may be gone for good. */
export function canBeUndone({ type, created_in, changedData, listEntryDeprecated_at }: Activity): boolean {
  if (created_in !== CREATED_IN.LIST_ENTRY || listEntryDeprecated_at || !changedData) return false
  if (type === TYPE.UPDATED_AT) return !('files' in changedData) && Object.keys(changedData).length > 0
  return type === TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS && 'checklistItemsFrom' in changedData
}

const dateKeys = ['date', 'hasTime', 'endDate', 'duration'] as const

/** The values of the field on one side of the change. */
function readSide(changedData: Activity['changedData'], { uuid }: Pick<ListElement, 'uuid'>, side: 'From' | 'To') {
  const values = Object.entries((changedData ?? {}) as Record<string, ValueChange>).flatMap(
    ([key, change]): [string, unknown][] => {
      const value = change[`value${side}`]
      if (key === 'date') {
        const date = (value ?? {}) as Record<string, unknown>
        // Where there was no date, all that belongs to one goes.
        const keys = value ? Object.keys(date) : dateKeys
        return keys.map(dateKey => [dateKey, date[dateKey] ?? (dateKey === 'hasTime' ? false : null)])
      }
      return key === 'text'
        ? [
            [key, value],
            ['textType', change[`textType${side}`] ?? 'plain'],
          ]
        : [[key, value]]
    },
  )
  return Object.fromEntries(values.map(([key, value]) => [`${uuid}_${key}`, value])) as EntryValues
}

/**
 * The values of the field as they were before, over those that the change made of them: what somebody has made of these
 * since stays.
 */
export function planValueUndo(
  { changedData, created_at }: Activity,
  element: Pick<ListElement, 'uuid'>,
  present: Partial<ListEntry> = {},
): EntryChange {
  const made = readSide(changedData, element, 'To')
  const text = `${element.uuid}_text` as const
  // Whoever asks for words from the history where none are left wants them back.
  const isTextGone = text in made && !present[text]
  const values = isTextGone ? {} : omit(made, [`${element.uuid}_textType`])
  return { ...readSide(changedData, element, 'From'), base: { undoes: 'value', values, until: created_at } }
}

/** All checklists of the entry, with this one as it was. One that is gone comes back at the end. */
export function planChecklistUndo({ changedData }: Activity, present: readonly Checklist[]): ChecklistsChange {
  const { checklist, checklistItemsFrom, checklistItemsTo } = changedData as ChecklistChange
  const { uuid, name } = checklist
  if (!present.some(each => each.uuid === uuid))
    return { checklists: [...present, { uuid, name, items: checklistItemsFrom }], base: { values: [...present] } }
  const withItems = (items: Checklist['items']) => present.map(each => (each.uuid === uuid ? { ...each, items } : each))
  return {
    checklists: withItems(checklistItemsFrom),
    base: { undoes: 'value', values: withItems(checklistItemsTo) },
  }
}
