import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import { CalendarSourcesPanel } from './calendar-sources'

type PanelProps = Parameters<typeof CalendarSourcesPanel>[0]

/** The panel of a calendar, where there is no room beside it. */
export const CalendarSourcesDialog = defineDialog<{ panel: PanelProps }>(
  'CalendarSourcesDialog',
  { size: 'small', isForm: false },
  ({ panel$ }) =>
    () => (
      <>
        <DialogHeader title={text('USER_CALENDAR_VIEW.CALENDARS')} />
        <DialogContent>
          <CalendarSourcesPanel {...panel$.getValue()} />
        </DialogContent>
      </>
    ),
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSourcesDialog: typeof CalendarSourcesDialog
  }
}
