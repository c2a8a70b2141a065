/** Where an entry holds a field's main value, and what a new one holds there. */
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateElementBusinessDataNow } from '../constants/data-model/fields'
import { toISODateString } from '../dates/days'
import { elementcategoriesById, type FieldTypeId } from '../element-categories'

export function getPrimaryColumn({ listElement }: { listElement: Pick<ListElement, 'uuid' | 'elementcategory'> }): keyof ListEntry {
  const { isStatic, sortKey, businessDataDefinition } = elementcategoriesById[listElement.elementcategory as FieldTypeId]
  const key = isStatic ? sortKey : Object.keys(businessDataDefinition).find(key => businessDataDefinition[key]?.primary)
  if (!key) throw new Error('Primary key not found')
  return (isStatic ? key : `${listElement.uuid}_${key}`) as keyof ListEntry
}

/** Copies, for one new entry. */
export function getEntryDefaultsForElement({ uuid, businessData }: ListElement, now = Date.now()): EntryValues {
  const defaults = Object.entries(structuredClone(businessData ?? {})).map(([key, value]) => {
    const isNow = key === 'date' && value === dateElementBusinessDataNow
    return [`${uuid}_${key}`, isNow ? toISODateString({ date: now, hasTime: businessData?.hasTime === true }) : value]
  })
  return Object.fromEntries(defaults)
}
