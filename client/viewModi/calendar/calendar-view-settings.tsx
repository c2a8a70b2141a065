/*
 * Defines the usual look of a calendar's cards and hands it to the shared card settings.
 */
import type { ViewSettingsProps } from '#client/lists'
import { type CardLook, CardSettings } from '#client/viewModi/framework'

export const calendarLook: CardLook = { maxListElements: 2, imagePosition: 'top' }
export const CalendarViewSettings = (props: ViewSettingsProps) => <CardSettings {...props} usual={calendarLook} />
