/** Apart from what writes them for people: that would come with the first file of the store, which signing in waits for. */
import type { EntryValues } from '#contract/entries'
import type { ChangedEntry } from '#contract/store'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'

export interface ChangedValues {
  about?: ChangedEntry | undefined
  payload: EntryValues
}

export function findTyped({ payload }: ChangedValues, uuid: string): string {
  const typed = ['text', 'number', 'link'].map(key => payload[`${uuid}_${key}` as keyof EntryValues])
  const value = String(typed.find(Boolean) ?? '')
  return isMarkup(value) ? withoutMarkup(value) : value
}

/** What a change has given to each field, as people read it. */
export const readValues = (change: ChangedValues): string[] =>
  (change.about?.fields ?? []).map(({ uuid, value }) => value ?? findTyped(change, uuid)).filter(Boolean)
