/** How dates and times are written, and when a week begins. People's settings hold these values. */

/** YYYY, MM and DD stand for year, month and day. */
export const dateFormats = {
  MDY_SLASH: 'MM/DD/YYYY',
  DMY_DOT: 'DD.MM.YYYY',
  DMY_SLASH: 'DD/MM/YYYY',
  ISO: 'YYYY-MM-DD',
} as const
export type DateFormat = (typeof dateFormats)[keyof typeof dateFormats]

/** HH and h stand for the hour of 24 and of 12, mm for the minutes, A for AM or PM. */
export const timeFormats = { CLOCK_12: 'h:mm A', CLOCK_24: 'HH:mm' } as const
export type TimeFormat = (typeof timeFormats)[keyof typeof timeFormats]

/** How every date without a time is stored and sent. */
export const internalDateFormat = dateFormats.ISO

export const startOfTheWeekValues = {
  MONDAY: { id: 'Mon', isoWeekday: 1 },
  SATURDAY: { id: 'Sat', isoWeekday: 6 },
  SUNDAY: { id: 'Sun', isoWeekday: 7 },
} as const
export type StartOfTheWeek = (typeof startOfTheWeekValues)[keyof typeof startOfTheWeekValues]

/** Weeks begin on Monday where nobody chose otherwise. */
export const getStartOfTheWeek = (id: string | null | undefined): StartOfTheWeek =>
  Object.values(startOfTheWeekValues).find(start => start.id === id) ?? startOfTheWeekValues.MONDAY
