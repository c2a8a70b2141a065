/** What refers to a page or block, and what names it without a reference. */
import { type Observable, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { isPage, pageUuidOf } from '#shared/notebook/outline'
import { findMentions } from '#shared/notebook/references'

/** One letter is named everywhere. */
const minTitleLength = 2

export function followMentions(scope: Scope, uuid$: Observable<string>) {
  const entries = scope.service('QuillbrookEntriesService')
  const { connectedListEntries$, connectedListEntriesByUuid$, keys$ } = entries
  const sources = [uuid$, connectedListEntries$, connectedListEntriesByUuid$, keys$] as const
  /** Entries are never changed in place: each text is searched once for a title. */
  let searched = { title: '', found: new WeakMap<ListEntry, boolean>() }
  function names(entry: ListEntry, title: string): boolean {
    const known = searched.found.get(entry)
    if (known !== undefined) return known
    const isNamed = findMentions(entry[peek(keys$).text] ?? '', title).length > 0
    searched.found.set(entry, isNamed)
    return isNamed
  }

  const references$ = scope.DistinctObservableValue(sources, (uuid, all, byUuid, { mentionedBy }) => {
    const referring = new Set(byUuid.get(uuid)?.[mentionedBy] ?? [])
    return all.flatMap(each => (referring.has(each.uuid) && each.uuid !== uuid ? each.uuid : []))
  })
  const unlinked$ = scope.DistinctObservableValue(sources, (uuid, all, byUuid, keys) => {
    const entry = byUuid.get(uuid)
    const title = entry?.[keys.text]?.trim() ?? ''
    if (!entry || title.length < minTitleLength || title.includes('\n')) return []
    if (searched.title !== title) searched = { title, found: new WeakMap() }
    const referring = new Set(entry[keys.mentionedBy] ?? [])
    const page = pageUuidOf(entry, keys)
    return all.flatMap(each =>
      // In a title a reference would say something else: it is what others refer to.
      names(each, title) && !isPage(each, keys) && !referring.has(each.uuid) && pageUuidOf(each, keys) !== page
        ? each.uuid
        : [],
    )
  })
  return { references$, unlinked$ }
}
