import { definePageSettings } from '../../page-settings'
import { calendarSyncSetup } from './settings'

export default definePageSettings(runtime =>
  calendarSyncSetup(runtime) ? { services: { calendars: ['google'] } } : {},
)
