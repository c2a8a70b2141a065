/** Entries on their days: the calendar of a list, and the frame and data behind every other calendar. */
import type texts from '#localization/en/viewModi.calendar.json'

export { Calendar } from './calendar'
export { CalendarBody } from './calendar-body'
export type { CalendarHost, NewEntryDates } from './calendar-host'
export { CalendarDataLogic } from './engine/calendar-data-logic'
export {
  getCalendarWeekText,
  plainDate,
  readViewMode,
  startOfMonth,
  startOfNextMonth,
  type ViewModeId,
  viewModes,
} from './engine/days'

export { CalendarEntriesPanel, type PanelMode } from './entries-panel'
export type { CalendarDrags } from './grids/calendar-drags'
export { makeGridContext, stayOnToday } from './grids/grid-context'
export { CalendarTimeGrid } from './grids/time-grid'

declare module '#client/core' {
  interface Texts extends CalendarTexts {}
}
type CalendarTexts = typeof texts
