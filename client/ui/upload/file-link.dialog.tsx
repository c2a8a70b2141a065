/*
 * Asks for a web address and answers with a list of one link, or with an empty list if nothing was
 * typed. What was typed is trimmed and goes through `webAddressOf`; if that finds no address, the
 * dialog gives no answer and shows an error, which goes with the next change of the field.
 */
import { ObservableValue, text } from '#client/core'
import { thirdPartyFileProviders } from '#shared/constants/data-model/connections'
import { defineDialog } from '../dialog/dialog'
import { DialogContent, DialogHeader } from '../dialog/page-parts'
import { TextField } from '../field/text-field'
import { type FileLink, webAddressOf } from './selected-file'

/** A file elsewhere, by its address. With nothing typed there is none. */
export const FileLinkDialog = defineDialog<object, FileLink[]>(
  'FileLinkDialog',
  { size: 'small', submitOnEnter: true },
  (_, __, $dialog) => {
    const link$ = ObservableValue('')
    const isRefused$ = ObservableValue(false)
    $dialog.onSubmit(resolve => {
      const fileName = link$.getValue().trim()
      const fileUrl = webAddressOf(fileName)
      // Nothing typed has to be asked first, or an empty field would be refused as a wrong
      // address. The link keeps the typed text as its name, and its size is not known.
      if (!fileName) resolve([])
      else if (fileUrl) resolve([{ fileUrl, fileName, size: null, provider: thirdPartyFileProviders.LINK }])
      else isRefused$.setValue(true)
    })
    return () => (
      <>
        <DialogHeader title={text('FILES.UPLOAD.ENTER_LINK')} submit={text('UI.FILES.ADD_LINK')} />
        <DialogContent>
          <TextField
            label={text('UI.FILES.LINK')}
            value$={link$}
            onChange={() => isRefused$.setValue(false)}
            error={isRefused$.getValue() ? text('UI.FILES.NO_WEB_ADDRESS') : undefined}
            attributes={{ inputMode: 'url', autocapitalize: 'off', spellcheck: false }}
            autofocus
          />
        </DialogContent>
      </>
    )
  },
)

/**
 * Adds the dialog to the types of `#client/ui` under its name; nothing of this runs.
 */
declare module '#client/ui' {
  interface Dialogs {
    FileLinkDialog: typeof FileLinkDialog
  }
}
