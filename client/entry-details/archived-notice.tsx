/*
 * Draws nothing while the entry has no `deprecated_at`. Otherwise `movedTo` and the live cache of
 * lists decide between three wordings, and only a target list found in that cache brings a button
 * that navigates to the moved entry.
 */
import { component, text } from '#client/core'
import { Button, Notice } from '#client/ui'
import type { DetailsState } from './details-state'

/** Over an archived entry: nobody looks there, and one that has moved goes on elsewhere. */
export const ArchivedNotice = component<{ state: DetailsState }>('tavrikArchivedNotice', ({ state$ }, scope) => {
  const { listEntry$ } = state$.getValue()
  const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
  return () => {
    const { deprecated_at, movedTo } = listEntry$.getValue()
    if (!deprecated_at) return null
    // Falsy in two cases: the entry never moved, or its new list isn't in the cache. The text
    // below therefore tests `movedTo` again.
    const list = movedTo && listsById$.getValue()[movedTo.listId]
    if (!list)
      return <Notice icon="archive">{text(movedTo ? 'ARCHIVED_ENTRY.GONE' : 'ARCHIVED_ENTRY.ARCHIVED')}</Notice>
    const open = () =>
      void scope
        .service('TavrikUrlService')
        .goToEntryState({ listShortId: list.shortId ?? list.uuid, entryAllId: movedTo.uuid })
    const button = (
      <Button size="s" onPress={open}>
        {text('ARCHIVED_ENTRY.OPEN')}
      </Button>
    )
    return (
      <Notice icon="archive" action={button}>
        {text('ARCHIVED_ENTRY.MOVED', { list: list.name })}
      </Notice>
    )
  }
})
