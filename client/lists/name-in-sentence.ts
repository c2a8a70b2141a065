import { getLanguage, getListEntryNameForList } from '#client/core'
import type { List } from '#contract/lists'

/** What the list calls its entries, in the middle of a sentence: "New task", but "Neue Aufgabe". */
export function nameInSentence(list: List, amount = 1): string {
  const name = getListEntryNameForList({ list, plural: amount !== 1 })
  return getLanguage() === 'de' ? name : name.charAt(0).toLocaleLowerCase(getLanguage()) + name.slice(1)
}
