import type { FeedEvent } from '#contract/calendars'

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
export interface ExternalEvent extends Pick<FeedEvent, 'title' | 'hasTime' | 'description' | 'location' | 'url'> {
  /** An occurrence of one that repeats has its own, and the same one each time. */
  uuid: string
  calendarUuid: string
  startDate: number
  endDate: number
}
