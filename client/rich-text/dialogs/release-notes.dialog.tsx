import { DialogContent, defineDialog } from '#client/ui'
import type { TextType } from '../texts/text-service'
import { RichText } from '../view/rich-text'

interface Release {
  id: number
  text: string
  textType: TextType
}

/** What is new in one release. Tells the server how long it was read. */
export const ReleaseNotesDialog = defineDialog<{ release: Release }>(
  'ReleaseNotesDialog',
  { size: 'large', isForm: false, shouldCloseOnStateChange: () => false },
  ({ release$ }, scope) => {
    const { id, text, textType } = release$.getValue()
    const opened = performance.now()
    scope.own(() => {
      const duration = Math.round(performance.now() - opened)
      scope
        .service('HttpService')
        .ask('POST release-notes/events', { event: { id, duration } })
        .catch(() => {})
    })
    return () => (
      <DialogContent class="tavrik-release-notes-dialog__content">
        <RichText class="tavrik-flavored-markdown" text={text} textType={textType} />
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ReleaseNotesDialog: typeof ReleaseNotesDialog
  }
}
