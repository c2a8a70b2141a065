/*
 * Shows a list entry or a stored file as a badge within a document's text, or a few words in its
 * place where that cannot be done. The attributes are read once at setup and decide what is
 * fetched. The outcome passes through the load state to the render function, which picks the
 * markup by its `is` field.
 */
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { FileBadge } from '#client/lists'
import { Icon, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'

interface BadgeAttributes {
  type: string | null
  uuid: string | null
  listId: string | null
  id: string | null
  workspaceId: string | null
}

/**
 * A refusal or an incomplete set of ids is a normal result here, so it arrives as loaded. A
 * rejected request instead gets its words from `failure`.
 */
type Content =
  | { is: 'entry'; entry$: ObservableValue<ListEntry>; list$: ObservableValue<List> }
  | { is: 'file'; file: StoredFile }
  | { is: 'problem'; words: string }

/** What a document names in a line of its text. Whoever may not see it reads that. */
export const Badge = component<{ attributes: BadgeAttributes }>('tavrikDocumentBadge', ({ attributes$ }, scope) => {
  const { type, uuid, listId, id, workspaceId } = peek(attributes$)
  const store = scope.service('TavrikStore')

  async function loadEntry(ids: { listId: number; uuid: string }): Promise<Content> {
    // Asked first, so that without the permission neither the entry nor its list is requested.
    if (!(await store.currentUser().hasPermissions({ listId: ids.listId, permissions: ['getList'] })))
      return { is: 'problem', words: text('ERRORS.MISSING_PERMISSIONS.NAME') }
    const accessor = store.entry(ids)
    // Both are needed to open the entry: if either request rejects, no badge is shown for it.
    const [entry, list] = await Promise.all([accessor.load(), store.list({ id: ids.listId }).load()])
    const entry$ = ObservableValue(entry)
    // An empty notification is skipped, and the last known entry stays on display.
    scope.own(accessor.subscribe(changed => changed && entry$.setValue(changed)))
    return { is: 'entry', entry$, list$: ObservableValue(list) }
  }
  async function find(): Promise<Content> {
    // Ids come as text: "12" becomes 12. An entry without its `uuid` falls through to the words at
    // the end.
    if (type === 'entry' && listId && uuid) return loadEntry({ listId: Number.parseInt(listId, 10), uuid })
    if (type === 'file' && workspaceId && id) {
      const ids = { fileId: Number.parseInt(id, 10), workspaceId: Number.parseInt(workspaceId, 10) }
      return { is: 'file', file: await store.loadWorkspaceFile(ids) }
    }
    return { is: 'problem', words: text('DOCUMENT.FAILED_TO_LOAD') }
  }
  // Reads the entry at the click, so changes received since loading are included; the list is the
  // one first loaded.
  const openEntry = ({ entry$, list$ }: Content & { is: 'entry' }) =>
    void scope
      .service('EntryService')
      .openEntryModal({ list: peek(list$), listEntry: peek(entry$), reloadListEntry: true })
      .catch(ignoreCancel)
  const failure = (): Content => ({
    is: 'problem',
    words: text(type === 'file' ? 'FILE_LOAD_FAILED' : 'DOCUMENT.FAILED_TO_LOAD'),
  })
  const { state$ } = load(scope, find)

  return () => {
    const state = state$.getValue()
    if (state.at === 'loading') return <span class="tavrik-document__waiting" aria-busy="true" />
    const content = state.at === 'loaded' ? state.value : failure()
    if (content.is === 'entry')
      return (
        <button type="button" class="tavrik-document__badge" onClick={() => openEntry(content)}>
          <Icon name="square-check" />
          <span class="ui-truncate" dir="auto">
            {content.entry$.getValue().displayString}
          </span>
        </button>
      )
    if (content.is === 'file') return <FileBadge file={content.file} />
    // Framed like what it stands for: without that its words would read as a part of the sentence.
    return (
      <span class="tavrik-document__badge tavrik-document-editor__badge-error-container ui-muted">
        <Icon name="alert-circle" />
        <span class="ui-truncate">{content.words}</span>
      </span>
    )
  }
})
