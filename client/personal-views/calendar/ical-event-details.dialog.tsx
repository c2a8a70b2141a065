import './calendar-view.css'
import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import type { ExternalEvent } from '#shared/views/external-calendars'

/** What another calendar says of one of its events. All of it is text from elsewhere. */
export const ICalEventDetailsDialog = defineDialog<{ event: ExternalEvent }>(
  'ICalEventDetailsDialog',
  { size: 'small', isForm: false },
  ({ event$ }, scope) => {
    const dates = scope.service('DateControlService')
    return () => {
      const { title, startDate, endDate, hasTime, location, description, url } = event$.getValue()
      const address = /^https?:\/\//i.test(url ?? '') ? url : undefined
      return (
        <>
          <DialogHeader title={title || text('LIST_ENTRIES.UNTITLED_ENTRY')} />
          <DialogContent>
            <ListSection>
              <ListRow
                icon="calendar-event"
                title={dates.getDisplayString({ startDate, endDate: endDate > startDate ? endDate : null, hasTime })}
              />
              {location && <ListRow icon="map-pin" title={<span dir="auto">{location}</span>} />}
              {address && (
                <ListRow
                  icon="link"
                  title={
                    <a href={address} target="_blank" rel="noreferrer">
                      {address}
                    </a>
                  }
                />
              )}
            </ListSection>
            {description && (
              <p class="tavrik-event-description" dir="auto">
                {description}
              </p>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ICalEventDetailsDialog: typeof ICalEventDetailsDialog
  }
}
