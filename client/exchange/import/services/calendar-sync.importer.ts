import { defineListImporter } from '../define-importer'

export default defineListImporter({
  key: 'CALENDAR_SYNC',
  id: 'calendarSync',
  name: 'Calendar Sync',
  iconClassNames: 'ti ti-updated',
  dialog: 'CalendarSyncSelectProviderDialog',
  sortOrder: 5,
  service: 'calendars',
})
