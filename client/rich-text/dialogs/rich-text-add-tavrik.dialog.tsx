import { allIdOf, peek, text } from '#client/core'
import { findParamsOf } from '#client/shell'
import { DialogContent, defineDialog, findDialog, ListRow, ListSection, Loaded, load, List as Rows } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'

interface AddTavrikInput {
  /** What is selected in the text becomes the name of the link. */
  initialText?: string
  listEntry?: ListEntry
  list?: List
}
export interface LinkSelection {
  linkName: string
  /** Whole, so that it leads here from anywhere. */
  linkUrl: string
  isImage: boolean
}

/** Picks an entry, a list or a file of this platform, and answers with a link to it. */
export const RichTextAddTavrikDialog = defineDialog<AddTavrikInput, LinkSelection>(
  'RichTextAddTavrikDialog',
  { mode: 'dropdown', isForm: false, title: () => text('RICH_TEXT_EDITOR.ADD_TAVRIK.HEADING') },
  ({ initialText$, listEntry$, list$ }, scope, $dialog) => {
    const urls = scope.service('TavrikUrlService')
    const lists = scope.service('WorkspacesAndListsLiveCache')
    const store = scope.service('TavrikStore')
    $dialog.setCloseHandler(({ reject }) => reject())

    /** Those that are given, else those that the address names. */
    const place = load(scope, async () => {
      const { listShortId, entryAllId } = peek(urls.state$).params
      const list = peek(list$) ?? (listShortId ? await lists.getList(findParamsOf(listShortId)) : undefined)
      const listId = list?.id
      const named =
        listId && entryAllId ? store.entries({ listId }).loadEntryUsingAllId({ listEntryAllId: entryAllId }) : undefined
      return { list, entry: peek(listEntry$) ?? (await named) }
    })
    const finish = (name: string | null | undefined, linkUrl: string, isImage = false) => {
      if (linkUrl) void $dialog.finish({ linkName: peek(initialText$) || name || linkUrl, linkUrl, isImage })
    }
    async function selectEntry(entry: ListEntry | undefined, open: List | undefined): Promise<void> {
      if (!entry) return
      const list = open?.id === entry.listId ? open : await lists.getList({ id: entry.listId })
      const target = { listShortId: allIdOf(list), entryAllId: allIdOf(entry), includeView: false, absolute: true }
      finish(entry.displayString, urls.getEntryHref(target))
    }
    const selectList = (list: List | null | undefined) =>
      list && finish(list.name, urls.getListHref({ listShortId: allIdOf(list), includeView: false, absolute: true }))
    const selectFile = (file: StoredFile | undefined) =>
      file &&
      finish(
        file.fileName,
        urls.fileUrl({ fileId: file.id, listId: file.listId }),
        scope.service('TavrikFileService').canBeShownAsImage(file),
      )

    const searchEntry = findDialog(scope, 'GlobalSearchDialog')
    const dialogs = scope.service('TavrikUiDialogService')
    const { containerKey } = $dialog
    return () => (
      <DialogContent>
        <Loaded of={place}>
          {({ list, entry }) => (
            <Rows>
              <ListSection>
                {searchEntry && (
                  <ListRow
                    icon="search"
                    title={text('RICH_TEXT_EDITOR.ADD_TAVRIK.ENTRY')}
                    onPress={() =>
                      void searchEntry({ resolveWithEntry: true })
                        .open()
                        .then(
                          found => selectEntry(found, list),
                          () => {},
                        )
                    }
                  />
                )}
                <ListRow
                  icon="list-details"
                  title={text('RICH_TEXT_EDITOR.ADD_TAVRIK.LIST')}
                  opens="page"
                  onPress={() => void dialogs.show('SelectListDialog', {}, { containerKey }).then(selectList)}
                />
                {list && entry && (
                  <ListRow
                    icon="paperclip"
                    title={text('RICH_TEXT_EDITOR.ADD_TAVRIK.FILE')}
                    opens="page"
                    onPress={() =>
                      void dialogs
                        .show('RichTextChooseFileDialog', { list, listEntry: entry }, { containerKey })
                        .then(selectFile)
                    }
                  />
                )}
              </ListSection>
            </Rows>
          )}
        </Loaded>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RichTextAddTavrikDialog: typeof RichTextAddTavrikDialog
  }
}
