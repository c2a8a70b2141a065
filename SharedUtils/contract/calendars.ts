/** Calendars of other systems. The server reads their feeds, since a page may not read other sites. */
import { requests, type } from '#contract/define'
import { maxAddressLength } from '#contract/links'

/** As the feed has it: a page works out the occurrences that it shows. */
export interface FeedEvent {
  /** The same each time that the feed is read. */
  uuid: string
  title: string
  /** YYYY-MM-DD, or a moment with a time. */
  startDate: string
  /** Of whole days the first one that does not belong to it any more. */
  endDate?: string
  /** In the words of calendars, such as "PT1H30M". Only without an end. */
  duration?: string
  hasTime: boolean
  /** In the words of calendars, such as "FREQ=WEEKLY;BYDAY=MO". */
  rrule?: string
  /** Whose clocks the rule follows. */
  timezone?: string
  /** Occurrences that are cancelled or have moved, as `startDate`. A day stands for all on it. */
  exceptions?: string[]
  description?: string
  location?: string
  url?: string
}

/** Calendars give out addresses of their own kind, which mean the usual one. */
export const isFeedAddress = (text: string): boolean =>
  text.length <= maxAddressLength && /^(https?|webcals?):\/\/\S+$/i.test(text) && URL.canParse(text)

export const calendarRequests = requests({
  /** The address can be a secret: it appears in no log. */
  'GET ical/events': { query: { url: { type: 'string', customCheck: isFeedAddress } }, answer: type<FeedEvent[]>() },
})

declare module '#contract/define' {
  interface Requests extends CalendarRequests {}
}
type CalendarRequests = typeof calendarRequests
