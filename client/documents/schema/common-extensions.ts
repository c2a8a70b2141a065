/**
 * `EditorCommonExtensions`: the schema of documents, which is also the form in which they are stored, and what every
 * editor, preview and print of them shares. `SharedUtils/documents/schema-names.ts` lists its names.
 */
import type { Editor, Extensions } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { type Scope, text } from '#client/core'
import { NumberedList } from '#client/rich-text/typing'
import { describeError } from '#client/shell'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type Grip, TableExtension } from '../tables/table-extension'
import { EditorBadgeExtension, EditorImageBlockExtension, EmbedLinkExtension } from './blocks'
import { EditorSelectionHighlighterExtension } from './hints'
import { EditorCommentExtension, Highlight, makeDocumentLink, TextAlign, TextStyle } from './marks'
import { EditorFileHandlerExtension, followPlace, insertPictures } from './pictures'

interface Input {
  workspace: Workspace
  /** Ends with the editor, and everything that the blocks have opened with it. */
  scope: Scope
  onGrip?: (kind: Grip, grip: HTMLElement, editor: Editor) => void
}

export function EditorCommonExtensions({ workspace, scope, onGrip = () => {} }: Input): Extensions {
  const files = scope.service('TavrikFileService')
  const urls = scope.service('TavrikUrlService')
  const workspaceId = workspace.id

  /** Those that are refused are named, and the others appear. */
  async function upload(editor: Editor, given: readonly File[], position: number): Promise<void> {
    const place = followPlace(editor, position)
    const toasts = scope.service('ToastService')
    const toast = toasts.create({
      title: text(given.length > 1 ? 'FILES.UPLOAD.UPLOADING_FILES' : 'FILES.UPLOAD.UPLOADING_FILE'),
      showSpinner: true,
      onClick: false,
    })
    const uploads = scope.service('TavrikFileUploadService')
    const results = await Promise.allSettled(
      given.map(file =>
        uploads.uploadFilesForWorkspace({
          files: [file],
          workspaceId,
          purpose: 'attachment',
          showToast: false,
          manualErrorHandling: true,
        }),
      ),
    )
    toast.dismiss()
    if (editor.isDestroyed) return
    const at = place.end()
    const stored = results.flatMap(result => (result.status === 'fulfilled' ? result.value : []))
    const images = stored.map(file => ({ type: 'imageBlock', attrs: { src: files.fileUrl(file) } }))
    if (images.length) insertPictures(editor, at, images)
    for (const [index, result] of results.entries())
      if (result.status === 'rejected')
        toasts.error(text('FILES.UPLOAD.UNKNOWN_UPLOAD_ERROR', { name: given[index]?.name ?? '' }), {
          message: describeError(TavrikError.from(result.reason)),
        })
  }

  const open = (address: string) => {
    if (urls.isInAppUrl(address)) void urls.openInAppUrl(address)
    else urls.openInNewTab(address)
  }

  return [
    StarterKit.configure({
      blockquote: false,
      codeBlock: false,
      horizontalRule: false,
      link: false,
      orderedList: false,
      trailingNode: false,
      // Each user takes back their own typing only: that comes with the shared document.
      undoRedo: false,
      heading: { levels: [1, 2] },
      dropcursor: { class: 'tavrik-color-primary', color: 'var(--tav-accent)', width: 2 },
    }),
    NumberedList,
    TextStyle,
    ...TableExtension({ onGrip }),
    EditorSelectionHighlighterExtension,
    EditorImageBlockExtension.configure({ scope }),
    EditorFileHandlerExtension.configure({
      shouldBeIgnored: files.shouldPastedFilesBeIgnored,
      onFiles: (editor, given, position) => void upload(editor, given, position),
    }),
    Highlight,
    makeDocumentLink(open),
    EditorCommentExtension.configure({
      onCommentActivated: activityUUID =>
        void scope
          .service('OpenChatService')
          .openChatOverlayAndHighlightActivity({ workspaceId, activityUUID }, { leavesCaret: true }),
    }),
    EditorBadgeExtension.configure({ scope }),
    TextAlign,
    EmbedLinkExtension.configure({ scope }),
  ]
}
