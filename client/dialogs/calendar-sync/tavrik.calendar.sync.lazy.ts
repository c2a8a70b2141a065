import { module } from '#client/core'
import { calendarSyncNeeds, makeCalendarSyncAddonService } from './calendar-sync-service'

export default module('tavrik.calendar.sync').factory(
  'TavrikCalendarSyncAddonService',
  calendarSyncNeeds,
  makeCalendarSyncAddonService,
)
