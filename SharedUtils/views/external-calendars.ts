/** Calendars of other systems that a user follows beside their own entries. */
export interface ExternalCalendar {
  uuid: string
  name: string
  /** Of its feed. */
  url: string
  color?: string | null
  /** Only `false` hides it. */
  visible?: boolean
}

/** Its times are moments. */
export interface ExternalEvent {
  /** An occurrence of one that repeats has its own, and the same one each time. */
  uuid: string
  calendarUuid: string
  title: string
  startDate: number
  endDate: number
  hasTime: boolean
  /** Texts from elsewhere. */
  description?: string
  location?: string
  url?: string
}
