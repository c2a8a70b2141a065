import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, decideOnChanges, defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { UploadFile } from '../editor/engine'
import { type ButtonInterface, RichTextEditor, type TextApi } from '../editor/rich-text-editor'
import type { TextType } from '../texts/text-service'

export interface RichTextEditorInput {
  text?: string | null
  textType?: TextType
  title: string
  showButtons?: boolean
  allowSwitchingTextType?: boolean
  /** Stores files that are put into the text. */
  upload?: { file: UploadFile }
  list?: List
  listEntry?: ListEntry
  /** Whether Tab leads on to the next field, as in a table: then it saves. */
  onTab?(): boolean
}
export interface EditedText {
  text: string
  textType: TextType
}

const isInText = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  target.matches('.tavrik-rich-text-dialog__content :is(textarea, [contenteditable=true])')

/** One text with the room that it needs. Leaving it saves, but for Cancel; Escape asks first. */
export const RichTextEditorDialog = defineDialog<RichTextEditorInput, EditedText>(
  'RichTextEditorDialog',
  {
    dialogClassNames: [
      'tavrik-rich-text-dialog',
      'tavrik-ui-dialog--extra-large',
      'tavrik-ui-dialog--full-height',
      'unselectable',
    ],
    submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey,
  },
  (input, scope, $dialog) => {
    const given: EditedText = { text: input.text$.getValue() ?? '', textType: input.textType$.getValue() ?? 'plain' }
    const edited$ = ObservableValue(given)
    const { escKeyPress, cancelButtonClicked, stateChange } = $dialog.reasonsToClose
    const textApi: TextApi = {
      getText: () => peek(edited$).text,
      setText: written => edited$.setValue({ ...peek(edited$), text: written }),
      getTextType: () => peek(edited$).textType,
      setTextType: textType => edited$.setValue({ ...peek(edited$), textType }),
      uploadFile: input.upload$.getValue()?.file,
    }
    let buttons: ButtonInterface | undefined
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      // Also by the back button of a phone.
      const isLeft = reasonToClose !== escKeyPress && reasonToClose !== cancelButtonClicked
      // A page that goes waits for nobody.
      if ((isSubmit || isLeft) && reasonToClose !== stateChange) await buttons?.waitForText()
      const edited = peek(edited$)
      const isAsked = reasonToClose === escKeyPress && !isEqual(edited, given)
      const decision = isAsked && (await decideOnChanges(scope.service('TavrikConfirmService').confirmUnsavedChanges()))
      if (decision === 'stay') return
      if (isSubmit || isLeft || decision === 'save') resolve(edited)
      else reject()
    })
    // Whoever opened it can still save when the page goes.
    scope.own(scope.service('TavrikGlobalEventService').saveBeforeUnload(() => $dialog.submit(stateChange)))
    scope.listen<KeyboardEvent>(document, 'keydown', event => {
      const isPlainTab = event.key === 'Tab' && !(event.shiftKey || event.ctrlKey || event.altKey || event.metaKey)
      // Lists indent by it, and tables go to their next cell.
      if (!isPlainTab || event.defaultPrevented || !isInText(event.target) || !input.onTab()) return
      event.preventDefault()
      void $dialog.submit()
    })
    return () => (
      <>
        <DialogHeader title={input.title$.getValue()} submit={text('BUTTONS.SAVE')} />
        <DialogContent class="tavrik-rich-text-dialog__content">
          <RichTextEditor
            textApi={textApi}
            label={input.title$.getValue()}
            showButtons={input.showButtons$.getValue()}
            allowSwitchingTextType={input.allowSwitchingTextType$.getValue()}
            list={input.list$.getValue()}
            listEntry={input.listEntry$.getValue()}
            autofocus
            onButtonInterface={given => (buttons = given)}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RichTextEditorDialog: typeof RichTextEditorDialog
  }
}
