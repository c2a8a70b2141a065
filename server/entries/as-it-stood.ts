import type { EntryReference, ListEntry } from '#contract/entries'
import type { VisibleList } from './visible-list'

/**
 * An entry of some moment without what is hidden from this person today. What they see of other entries keeps the titles
 * of that moment: only by these can it be told whether an entry has begun to meet a filter.
 */
export function showAsItStood({ show }: Pick<VisibleList, 'show'>, entry: ListEntry): ListEntry {
  const shown = show(entry)
  if (shown === entry) return entry
  const copies = Object.keys(shown).filter(key => key.endsWith('_references_sort')) as `${string}_references_sort`[]
  const keepSeen = (key: (typeof copies)[number]) =>
    shown[key]?.map((copy, index) => ('ACCESS_DENIED' in copy ? copy : (entry[key]?.[index] as EntryReference)))
  return { ...shown, ...Object.fromEntries(copies.map(key => [key, keepSeen(key)])) }
}
