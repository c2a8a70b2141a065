import { dayAt, dayLength, getZone, writeDay } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from './define-sample'
import { SampleList } from './lists'
import type { Text } from './texts'

interface Appointment {
  title: Text
  /** Of this week, from Monday on. Without one it waits for a date. */
  day?: number
  time?: string
  until?: string
  /** Also covers so many days more. */
  days?: number
}

// biome-ignore format: a record a row
const appointments: readonly Appointment[] = [
  { title: ['Bird illustrations, second set', 'Vogelbilder, zweiter Satz'], day: -2, days: 8 },
  { title: ['Builder on site', 'Bauleiter vor Ort'], day: 1, days: 1 },
  { title: ['Trade fair', 'Messe'], day: 9, days: 2 },
  { title: ['Shelf layouts', 'Regale planen'], day: 0, time: '11:00', until: '13:00' },
  { title: ['Colour proofs', 'Farbproofs'], day: 1, time: '10:00', until: '12:00' },
  { title: ['Call with the printer', 'Telefonat mit der Druckerei'], day: 1, time: '10:30', until: '11:30' },
  { title: ['Site visit', 'Ortstermin'], day: 2, time: '10:00', until: '12:30' },
  { title: ['Wordmark review', 'Wortmarke besprechen'], day: 3, time: '10:00', until: '11:30' },
  { title: ['Portfolio talk', 'Mappengespräch'], day: 3, time: '14:00', until: '15:00' },
  { title: ['Budget', 'Budget'], day: 3, time: '14:30', until: '15:30' },
  { title: ['Studio lunch', 'Mittagessen im Studio'], day: 4, time: '12:30', until: '13:30' },
  { title: ['Invoice for March', 'Rechnung für März'], day: 4 },
  { title: ['Kraft samples arrive', 'Kraftpapiermuster kommen'], day: 8 },
  { title: ['Choose a lender for the big tripod', 'Verleih für das große Stativ suchen'] },
  { title: ['Coasters from leftover kraft', 'Untersetzer aus Kraftpapierresten'] },
  { title: ['Case study for the website', 'Fallstudie für die Webseite'] },
  { title: ['Thank-you cards', 'Dankeskarten'] },
]
const standUp: Text = ['Stand-up', 'Morgenrunde']

/** What the studio has planned together, as a calendar. */
export default defineSample(sample => {
  const { act, now, user, words, workspaces } = sample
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
    name: words(['Studio calendar', 'Studiokalender']),
    itemName: words(['Appointment', 'Termin']),
    itemNamePlural: words(['Appointments', 'Termine']),
    workspaceId: workspaces.studio,
    resourceType: 'database',
    iconClassNames: 'ti ti-calendar',
    iconColor: '#439ba1',
  })
  list.add('date', ['Date', 'Datum'], 'Date')
  const valuesOf = ({ title, day, time, until, days }: Appointment) =>
    list.values({
      title: { text: words(title) },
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
  act('CREATE_RECURRENCE_RULE', { listId }, { elementId: list.field('date').id as number, entryId: id as number, rule })
  const view = { name: words(['Calendar', 'Kalender']), type: viewTypes.CALENDAR, settings: { view: 'week' } }
  act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { ...view, isPublic: true })
})
