import { dayAt, dayLength, getZone, writeDay } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { TextKey } from '../texts'
import { defineSample } from './define-sample'
import { SampleList } from './lists'

interface Appointment {
  title: TextKey
  /** Of this week, from Monday on. Without one it waits for a date. */
  day?: number
  time?: string
  until?: string
  /** Also covers so many days more. */
  days?: number
}

// biome-ignore format: a record a row
const appointments: readonly Appointment[] = [
  { title: 'SAMPLES.BIRD_ILLUSTRATIONS_SECOND_SET', day: -2, days: 8 },
  { title: 'SAMPLES.BUILDER_ON_SITE', day: 1, days: 1 },
  { title: 'SAMPLES.TRADE_FAIR', day: 9, days: 2 },
  { title: 'SAMPLES.SHELF_LAYOUTS', day: 0, time: '11:00', until: '13:00' },
  { title: 'SAMPLES.COLOUR_PROOFS', day: 1, time: '10:00', until: '12:00' },
  { title: 'SAMPLES.CALL_WITH_THE_PRINTER', day: 1, time: '10:30', until: '11:30' },
  { title: 'SAMPLES.SITE_VISIT', day: 2, time: '10:00', until: '12:30' },
  { title: 'SAMPLES.WORDMARK_REVIEW', day: 3, time: '10:00', until: '11:30' },
  { title: 'SAMPLES.PORTFOLIO_TALK', day: 3, time: '14:00', until: '15:00' },
  { title: 'SAMPLES.BUDGET', day: 3, time: '14:30', until: '15:30' },
  { title: 'SAMPLES.STUDIO_LUNCH', day: 4, time: '12:30', until: '13:30' },
  { title: 'SAMPLES.MONTHLY_INVOICE', day: 4 },
  { title: 'SAMPLES.KRAFT_SAMPLES_ARRIVE', day: 8 },
  { title: 'SAMPLES.CHOOSE_A_LENDER_FOR_THE_BIG' },
  { title: 'SAMPLES.COASTERS_FROM_LEFTOVER_KRAFT' },
  { title: 'SAMPLES.CASE_STUDY_FOR_THE_WEBSITE' },
  { title: 'SAMPLES.THANK_YOU_CARDS' },
]
const standUp: TextKey = 'SAMPLES.STAND_UP'

/** What the studio has planned together, as a calendar. */
export default defineSample(sample => {
  const { act, now, user, translate, workspaces } = sample
  const zone = getZone(user.timezone)
  const today = dayAt(zone.wallClock(Date.parse(now)))
  const { language = 'en', startOfTheWeek = getLocalizedUserSettings(language).startOfTheWeek } = user.settings ?? {}
  // Of the week that the calendar opens with. The first day since 1970 was a Thursday.
  const firstDay = today - ((today + 11 - getStartOfTheWeek(startOfTheWeek).isoWeekday) % 7)
  const monday = firstDay + ((11 - (firstDay % 7)) % 7)
  const at = (day: number, time: string | undefined) => {
    if (!time) return writeDay(monday + day)
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    return new Date(zone.momentAt((monday + day) * dayLength + hours * 3_600_000 + minutes * 60_000)).toISOString()
  }
  const list = new SampleList(sample, {
    name: translate('SAMPLES.STUDIO_CALENDAR'),
    itemName: translate('SAMPLES.APPOINTMENT'),
    itemNamePlural: translate('SAMPLES.APPOINTMENTS'),
    workspaceId: workspaces.studio,
    resourceType: 'database',
    iconClassNames: 'ti ti-calendar',
    iconColor: '#439ba1',
  })
  list.add('date', 'SAMPLES.DATE', 'Date', { highlightOverdue: false })
  const valuesOf = ({ title, day, time, until, days }: Appointment) =>
    list.values({
      title: { text: translate(title) },
      date:
        day === undefined
          ? {}
          : {
              date: at(day, time),
              hasTime: time !== undefined,
              endDate: until || days ? at(day + (days ?? 0), until) : undefined,
            },
    })
  list.fill(appointments.map(appointment => ({ uuid: createUUID(), ...valuesOf(appointment) })))

  const { listId } = list
  const first = valuesOf({ title: standUp, day: 0, time: '09:15', until: '09:30' })
  const { id } = act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, first)
  const rule = {
    type: 'auto',
    frequency: 'weekly',
    interval: 1,
    byDay: ['MO', 'TU', 'WE', 'TH', 'FR'].map(weekday => ({ weekday })),
    dateTimeStart: at(0, '09:15'),
    timezone: zone.id,
  }
  act('CREATE_RECURRENCE_RULE', { listId }, { elementId: list.field('date').id, entryId: id as number, rule })
  const view = { name: translate('VIEW_MODI.CALENDAR'), type: viewTypes.CALENDAR, settings: { view: 'week' } }
  act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { ...view, isPublic: true })
})
