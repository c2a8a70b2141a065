/*
 * Draws the notices about failed loading above a calendar's grid and keeps the grid itself in
 * place. The error and the gaps are read from the data model while rendering, so a retry that
 * succeeds takes the notices away.
 */
import type { ComponentChildren } from 'preact'
import { component, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, MissingLists, Notice } from '#client/ui'
import type { CalendarDataModel } from './engine/calendar-data-logic'

interface CalendarBodyProps {
  data: CalendarDataModel
  children: ComponentChildren
}

/** The grid of a calendar, below what could not be loaded: its days would look empty. */
export const CalendarBody = component<CalendarBodyProps>('tavrikCalendarBody', ({ data$, children$ }) => {
  // Read once, at setup: a different model passed later is not taken up, only changes within this
  // one.
  const data = peek(data$)
  return () => {
    const gaps = data.gaps$.getValue()
    // Which lists there are is not known either.
    const unknown = gaps?.missing.find(({ listId }) => listId === undefined)
    // The calendar's own error goes first. Without one, a gap that names no list supplies it, and
    // the button then retries the gaps.
    const error = data.error$.getValue() ?? unknown?.error
    return (
      <>
        {error && (
          <Notice
            kind="error"
            action={
              <Button size="s" isBusy={data.isLoading$.getValue()} onPress={unknown ? gaps?.retry : data.retry}>
                {text('UI.LOADED.TRY_AGAIN')}
              </Button>
            }
          >
            {text('CALENDAR.FAILED')} {describeError(error)}
          </Notice>
        )}
        {gaps && <MissingLists of={gaps} />}
        <div class="tavrik-calendar__body" aria-busy={data.isLoading$.getValue()}>
          {children$.getValue()}
        </div>
      </>
    )
  }
})
