import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import { CalendarSourcesPanel } from './calendar-sources'

type PanelProps = Parameters<typeof CalendarSourcesPanel>[0]

/** The panel of a calendar, where there is no room beside it. */
export const CalendarSourcesDialog = defineDialog<{ panel: PanelProps }>(
  'CalendarSourcesDialog',
  { size: 'small', isForm: false },
  ({ panel$ }, _scope, $dialog) => {
    const panel = peek(panel$)
    function openEntries(source: Parameters<PanelProps['openEntries']>[0]): void {
      void $dialog.finish(null)
      panel.openEntries(source)
    }
    return () => (
      <>
        <DialogHeader title={text('USER_CALENDAR_VIEW.CALENDARS')} />
        <DialogContent>
          <CalendarSourcesPanel {...panel} openEntries={openEntries} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSourcesDialog: typeof CalendarSourcesDialog
  }
}
