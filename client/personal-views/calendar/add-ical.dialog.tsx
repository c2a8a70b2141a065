import { ObservableValue, peek, text } from '#client/core'
import { DialogForm, DialogHeader, defineDialog, NameField, TextField } from '#client/ui'
import { isFeedAddress } from '#contract/calendars'
import type { ExternalCalendar } from '#shared/views/external-calendars'

/** A calendar elsewhere, by the address of its feed. */
export const AddICalDialog = defineDialog<object, Pick<ExternalCalendar, 'name' | 'url'>>(
  'AddICalDialog',
  { size: 'small', isForm: true, submitOnEnter: true },
  (_, __, $dialog) => {
    const name$ = ObservableValue('')
    const url$ = ObservableValue('')
    $dialog.onSubmit(resolve => resolve({ name: peek(name$).trim(), url: peek(url$).trim() }))
    return () => (
      <>
        <DialogHeader title={text('USER_CALENDAR_VIEW.ADD_FEED')} submit={text('USER_CALENDAR_VIEW.ADD')} />
        <DialogForm>
          <NameField value$={name$} autofocus={{ onMobile: true }} />
          <TextField
            label={text('USER_CALENDAR_VIEW.ADDRESS')}
            hint={text('USER_CALENDAR_VIEW.ADDRESS_HINT')}
            value$={url$}
            type="url"
            placeholder="https://"
            error={isFeedAddress(url$.getValue().trim()) ? undefined : text('USER_CALENDAR_VIEW.ADDRESS_WRONG')}
          />
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AddICalDialog: typeof AddICalDialog
  }
}
