/** What goes with the next message, as it is gathered: files, entries and links. */
import { peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import type { ComposerState, PendingEnrichment } from './composer-state'

export function gatherAttachments(
  scope: Scope,
  { enrichments$ }: ComposerState,
  add: (...added: readonly PendingEnrichment[]) => void,
) {
  const store = scope.service('TavrikStore')
  const { parseLinkEnrichmentsFromText, parseEntryUrl } = scope.service('ChatService')
  const cache = scope.service('WorkspacesAndListsLiveCache')

  /** Nothing happens when it was taken away meanwhile. */
  const replace = (uuid: string, change: (held: PendingEnrichment) => PendingEnrichment) =>
    enrichments$.setValue(peek(enrichments$).map(each => (each.uuid === uuid ? change(each) : each)))

  const asEntry = (listEntry: ListEntry, uuid = createUUID()): PendingEnrichment => ({
    uuid,
    type: enrichmentTypes.LIST_ENTRY,
    listId: listEntry.listId,
    listEntryUUID: listEntry.uuid,
    listEntry,
  })

  /** The address of an entry becomes the entry; every other one gets the title of its page. */
  async function complete(link: PendingEnrichment, url: string): Promise<void> {
    const named = parseEntryUrl(url)
    if (named) {
      const list = await cache.getList({ shortId: named.listShortId })
      const entry = await store.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: named.entryAllId })
      if (entry) replace(link.uuid, () => asEntry(entry, link.uuid))
      return
    }
    const { metadata } = await store.getLinkMetadata({ url })
    if (metadata && Object.keys(metadata).length)
      replace(link.uuid, held => ({ ...held, data: { ...held.data, url, metadata } }))
  }

  return {
    addFiles: (files: readonly File[]) =>
      add(...files.map(fileBlob => ({ uuid: createUUID(), type: enrichmentTypes.FILE, fileBlob }))),
    addEntry: (entry: ListEntry) => add(asEntry(entry)),
    addLinksIn(text: string): void {
      const known = new Set(peek(enrichments$).map(({ data }) => data?.url))
      for (const link of parseLinkEnrichmentsFromText(text)) {
        const url = link.data?.url
        if (!url || known.has(url)) continue
        add(link)
        // Without an answer the link stays as it was pasted.
        complete(link, url).catch(() => {})
      }
    },
    remove: (uuid: string) => enrichments$.setValue(peek(enrichments$).filter(each => each.uuid !== uuid)),
  }
}
