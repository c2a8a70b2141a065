import { ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Field, Form, Input, makeForm } from '#client/ui'

export interface AddedLink {
  /** As it was typed. */
  linkUrl: string
  linkName: string
}

/** Asks for an address, and for a name where no selected words will bear it. */
export const RichTextAddLinkDialog = defineDialog<{ showLinkNameInput?: boolean }, AddedLink>(
  'RichTextAddLinkDialog',
  { mode: 'dropdown', isForm: true, title: () => text('RICH_TEXT_EDITOR.ADD_LINK.HEADING') },
  ({ showLinkNameInput$ }, scope, $dialog) => {
    const url$ = ObservableValue('')
    const name$ = ObservableValue('')
    const form = makeForm(scope)
    $dialog.onSubmit(resolve => {
      if (peek(url$).trim()) resolve({ linkUrl: peek(url$).trim(), linkName: peek(name$).trim() })
    })
    return () => (
      <>
        <DialogHeader title={text('RICH_TEXT_EDITOR.ADD_LINK.HEADING')} />
        <DialogContent class="tavrik-rich-text-dialog__fields">
          <Form of={form} onSubmit={() => void $dialog.submit()}>
            <Field label={text('RICH_TEXT_EDITOR.ADD_LINK.URL_LABEL')}>
              <Input value$={url$} placeholder={text('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER')} autofocus />
            </Field>
            {showLinkNameInput$.getValue() && (
              <Field label={text('RICH_TEXT_EDITOR.ADD_LINK.NAME_LABEL')}>
                <Input value$={name$} />
              </Field>
            )}
            <Button kind="primary" type="submit" disabled={!url$.getValue().trim()}>
              {text('RICH_TEXT_EDITOR.ADD_LINK.SUBMIT')}
            </Button>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RichTextAddLinkDialog: typeof RichTextAddLinkDialog
  }
}
