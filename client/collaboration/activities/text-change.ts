import type { Activity, ValueChange } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { withoutMarkup } from '#shared/exchange/write-values'

/** Both texts without markup, where one text took the place of another: such a change is shown, not told. */
export function findTextChange({
  type,
  created_in,
  changedData,
}: Partial<Pick<Activity, 'type' | 'created_in' | 'changedData'>>): { before: string; after: string } | undefined {
  const { text } = (changedData ?? {}) as { text?: ValueChange }
  const isOfEntry = type === activityTypes.TYPE.UPDATED_AT && created_in === activityTypes.CREATED_IN.LIST_ENTRY
  if (!isOfEntry || !text?.valueFrom || !text.valueTo) return undefined
  const plain = (value: unknown, type: string | undefined) =>
    type === 'html' ? withoutMarkup(String(value)) : String(value)
  return { before: plain(text.valueFrom, text.textTypeFrom), after: plain(text.valueTo, text.textTypeTo) }
}
