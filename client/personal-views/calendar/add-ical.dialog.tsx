import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm, TextField } from '#client/ui'
import { isFeedAddress } from '#contract/calendars'
import type { ExternalCalendar } from '#shared/views/external-calendars'

/** A calendar elsewhere, by the address of its feed. */
export const AddICalDialog = defineDialog<object, Pick<ExternalCalendar, 'name' | 'url'>>(
  'AddICalDialog',
  { size: 'small', isForm: true, submitOnEnter: true },
  (_, scope, $dialog) => {
    const name$ = ObservableValue('')
    const url$ = ObservableValue('')
    const form = makeForm(scope)
    $dialog.onSubmit(resolve => {
      if (form.check()) resolve({ name: peek(name$).trim(), url: peek(url$).trim() })
    })
    return () => (
      <>
        <DialogHeader title={text('USER_CALENDAR_VIEW.ADD_FEED')} submit={text('USER_CALENDAR_VIEW.ADD')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField
              label={text('PLACES.NAME')}
              value$={name$}
              error={name$.getValue().trim() ? undefined : text('PLACES.NAME_MISSING')}
              autofocus={{ onMobile: true }}
            />
            <TextField
              label={text('USER_CALENDAR_VIEW.ADDRESS')}
              hint={text('USER_CALENDAR_VIEW.ADDRESS_HINT')}
              value$={url$}
              type="url"
              placeholder="https://"
              error={isFeedAddress(url$.getValue().trim()) ? undefined : text('USER_CALENDAR_VIEW.ADDRESS_WRONG')}
            />
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AddICalDialog: typeof AddICalDialog
  }
}
