/** When and by whom a page was written and last changed, as far as the view shows these fields. */
import { type TextKey, text } from '#client/core'
import type { ListEntry } from '#contract/entries'

export interface PageInfo {
  created?: string
  updated?: string
}

export function describePage(
  entry: ListEntry,
  /** The system fields that the view shows: "created_at", "created_by", "updated_at", "updated_by". */
  visible: ReadonlySet<string>,
  formatMoment: (moment: string) => string,
): PageInfo {
  const describe = (what: 'created' | 'updated'): string | undefined => {
    const name = entry[`${what}_by_displayname` as `${string}_text`] as string | undefined
    const hasName = visible.has(`${what}_by`) && Boolean(name)
    const hasDate = visible.has(`${what}_at`) && Boolean(entry[`${what}_at`])
    const parts = [hasDate && 'DATE', hasName && 'PERSON'].filter(Boolean)
    if (!parts.length) return undefined
    const key = `WIKI_VIEW.ENTRY_VIEW.INFO.${what.toUpperCase()}_${parts.join('_AND_')}` as TextKey
    return text(key, { relative_date: hasDate ? formatMoment(String(entry[`${what}_at`])) : '', name: name ?? '' })
  }
  const created = describe('created')
  const updated = describe('updated')
  return { ...(created && { created }), ...(updated && { updated }) }
}
