/** What a calendar is given by its screen: that of one list, or one over many. */
import type { ComponentChildren } from 'preact'
import type { Observable, ObservableValue } from '#client/core'
import type { MenuItems } from '#client/ui'
import type { CardLook } from '#client/viewModi/framework'
import type { List, ListElement } from '#contract/lists'
import type { ExternalCalendar } from '#shared/views/external-calendars'
import type { CalendarDataModel } from './engine/calendar-data-logic'
import type { ViewModeId } from './engine/days'
import type { CalendarDrags } from './grids/calendar-drags'

/** Where a new entry was drawn. Without a time it covers whole days. */
export interface NewEntryDates {
  date: Temporal.ZonedDateTime
  endDate?: Temporal.ZonedDateTime
  hasTime: boolean
}

export interface CalendarHost {
  data: CalendarDataModel
  mode$: Observable<ViewModeId>
  setMode(mode: ViewModeId): void
  /** Days count from 1970. */
  selectedDay$: ObservableValue<number>
  listsById$: Observable<Readonly<Record<number, List>>>
  listElementsByListId$: Observable<Readonly<Record<number, readonly ListElement[]>> | null>
  externalCalendars$?: Observable<readonly ExternalCalendar[] | null>
  /** A filter is on: days then tell how many entries it leaves of how many. */
  isFiltered$: Observable<boolean>
  look$: Observable<CardLook>
  /** Asked while something is rendered, and followed. */
  canEdit(listId: number): boolean
  canCreate(): boolean
  addEntry(dates: NewEntryDates): Promise<unknown>
  /** Beside the modes, such as the choice of the date field. On phones they are items of a menu. */
  renderTools?(): ComponentChildren
  getMenuItems?(): MenuItems
  /** Stands at the start of the grid. */
  renderPanel?(drags: CalendarDrags): ComponentChildren
}
