import { isSafeAddress, ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Field, Form, Input, makeForm } from '#client/ui'

/** Asks for the address of what is to be shown in the text: a film, a map, an entry. */
export const RichTextEmbedExternalLinkDialog = defineDialog<object, { linkUrl: string }>(
  'RichTextEmbedExternalLinkDialog',
  { mode: 'dropdown', isForm: true, title: () => text('RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING') },
  (_, scope, $dialog) => {
    const url$ = ObservableValue('')
    const form = makeForm(scope)
    const isGiven$ = scope.ComputedObservableValue(() => {
      const url = url$.getValue().trim()
      return url !== '' && isSafeAddress(url)
    })
    $dialog.onSubmit(resolve => {
      if (peek(isGiven$)) resolve({ linkUrl: peek(url$).trim() })
    })
    return () => (
      <>
        <DialogHeader title={text('RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING')} />
        <DialogContent class="tavrik-rich-text-dialog__fields">
          <Form of={form} onSubmit={() => void $dialog.submit()}>
            <Field
              label={text('RICH_TEXT_EDITOR.ADD_LINK.URL_LABEL')}
              hint={text('RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HINT')}
            >
              <Input value$={url$} placeholder={text('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER')} autofocus />
            </Field>
            <Button kind="primary" type="submit" disabled={!isGiven$.getValue()}>
              {text('RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.SUBMIT')}
            </Button>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RichTextEmbedExternalLinkDialog: typeof RichTextEmbedExternalLinkDialog
  }
}
