import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import { type CardLook, CardSettings } from '#client/viewModi/framework'
import type { ViewModel } from '../frame/open-view'

/** What the entries in a personal calendar show. Each change is seen at once; whoever opens it saves the view. */
export const CalendarSettingsDialog = defineDialog<{ view: ViewModel; usual: CardLook }>(
  'CalendarSettingsDialog',
  { size: 'small', isForm: false },
  ({ view$, usual$ }) => {
    const view = peek(view$)
    const usual = peek(usual$)
    return () => (
      <>
        <DialogHeader title={text('BUTTONS.SETTINGS')} />
        <DialogContent>
          <CardSettings view={view} usual={usual} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSettingsDialog: typeof CalendarSettingsDialog
  }
}
