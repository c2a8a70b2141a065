import { getLocale, nameInSentence, text } from '#client/core'
import type { List } from '#contract/lists'
import { getEntryTranslateType } from '#shared/apps/app-rules'

/** "13 tasks", in the form that the language has for this number; by the list's own words for them where it has some. */
export function countEntries(list: List | null | undefined, count: number): string {
  if (list?.itemName || list?.itemNamePlural)
    return `${count.toLocaleString(getLocale())} ${nameInSentence(list, count)}`
  return text('LIST_ENTRIES.COUNT', { count, entryType: getEntryTranslateType(list?.resourceType ?? '') })
}
