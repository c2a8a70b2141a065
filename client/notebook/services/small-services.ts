/** What the screens of a notebook share besides its entries: the panel at the side, the search, and confirmed contents. */
import { type Needs, ObservableValue, peek, tavrikIsOnMobilePhone } from '#client/core'
import { toValue } from '#shared/entries/rules'
import type { QuillbrookDockedSidebarService, QuillbrookPageExpirationService, QuillbrookSearchService } from './types'

export function makeDockedSidebarService({
  QuillbrookCurrentNotebookService: { notesList$ },
  TavrikUrlService,
}: Needs<'QuillbrookCurrentNotebookService' | 'TavrikUrlService'>): QuillbrookDockedSidebarService {
  const entryUuids$ = ObservableValue<readonly string[]>([])
  const without = (uuid: string) => peek(entryUuids$).filter(each => each !== uuid)
  notesList$.onChange((list, before) => list?.id !== before?.id && entryUuids$.setValue([]))
  return {
    entryUuids$: entryUuids$.readOnly(),
    addEntryToSidebar(uuid) {
      // A phone has room for one.
      if (tavrikIsOnMobilePhone) void TavrikUrlService.goToEntryState({ entryAllId: uuid })
      else entryUuids$.setValue([uuid, ...without(uuid)])
    },
    removeEntryFromSidebar: uuid => entryUuids$.setValue(without(uuid)),
  }
}

export function makePageExpirationService({
  TavrikStore,
  QuillbrookEntriesService,
}: Needs<'TavrikStore' | 'QuillbrookEntriesService'>): QuillbrookPageExpirationService {
  return {
    verifyContentOfListEntries({ listEntryUuids, contentVerifiedAtElement: { uuid: field, listId } }) {
      const now = new Date().toISOString()
      const values = { ...toValue(`${field}_date`, now), ...toValue(`${field}_hasTime`, true) }
      const isThere = (uuid: string) => peek(QuillbrookEntriesService.connectedListEntriesByUuid$).has(uuid)
      return TavrikStore.dispatchTogether(
        listEntryUuids.filter(isThere).map(uuid => TavrikStore.entry({ listId, uuid }).update(values)),
        { isDivisible: true },
      )
    },
  }
}

export function makeSearchService({
  QuillbrookCurrentNotebookService: { notesList$ },
}: Needs<'QuillbrookCurrentNotebookService'>): QuillbrookSearchService {
  const queryString$ = ObservableValue('')
  notesList$.onChange((list, before) => list?.id !== before?.id && queryString$.setValue(''))
  return { queryString$ }
}
