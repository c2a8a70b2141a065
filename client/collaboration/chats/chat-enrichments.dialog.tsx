/*
 * Gathers the files of one chat through its history and lists them as rows that open a preview.
 * The place is read once at opening and handed to the history, which decides where the files come
 * from. The loaded array serves twice: each row is drawn from it, and the preview gets all of it
 * to step through.
 */
import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Empty, iconOf, ListRow, Loaded, load } from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { ChatPlace } from './chat'
import { openChatHistory } from './chat-history'

/** Every file that was sent in a chat, the newest first. */
export const ChatEnrichmentsDialog = defineDialog<{ place: ChatPlace }>(
  'ChatEnrichmentsDialog',
  { size: 'small', isForm: false, title: () => text('CHATS.FILES') },
  ({ place$ }, scope) => {
    const { listId, workspaceId } = peek(place$)
    // The ids are checked before anything is loaded. An entry alone is not enough, since it is
    // addressed through its list.
    if (!listId && !workspaceId) throw new Error('ChatEnrichmentsDialog: Invalid data')
    const files = scope.service('TavrikFileService')
    const format = scope.service('FormatService')
    const { loadFiles } = openChatHistory(scope, peek(place$))
    // Enrichments without a stored file are dropped here, so the cast holds and every row has
    // something to open. If none remain, the result is an empty array.
    const found = load(scope, async () =>
      (await loadFiles()).flatMap(({ file, created_at }) => (file?.id ? { file: file as StoredFile, created_at } : [])),
    )
    return () => (
      <>
        <DialogHeader />
        <DialogContent>
          <Loaded of={found} empty={<Empty icon="files" title={text('CHATS.NO_FILES')} />}>
            {all =>
              all.map(({ file, created_at }) => (
                <ListRow
                  key={file.uuid}
                  icon={iconOf(files.getIconForFile(file))}
                  title={<span dir="auto">{file.fileName}</span>}
                  subTitle={[
                    files.getFileInfoString({ size: file.size }),
                    files.getFileExtension(file)?.toUpperCase(),
                    format.dateLocale(created_at, false),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                  onPress={() => files.openPreview({ file, files: all.map(each => each.file) })}
                />
              ))
            }
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ChatEnrichmentsDialog: typeof ChatEnrichmentsDialog
  }
}
