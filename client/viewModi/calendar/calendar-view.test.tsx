/*
 * Mounts a whole calendar in the browser over test data and checks what a user sees, what the
 * store holds and what is sent. `open` prepares one list with one calendar view, shows it in a box
 * of fixed size and returns the helpers the tests steer it with. Loading, drawing and saving take
 * time, so most expectations are polled. Dates are reckoned from today in Berlin, because the
 * calendar opens at the present. Tests that change the window's size or the medium register the
 * way back with `onTestFinished`, so that it also happens after a failure.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { EntryValues, FilterTree } from '#contract/entries'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import { aField, anEntry } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { sendToBrowser } from '../../core/pointer/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { CalendarView } from './calendar-view'

const listId = 1
const panelKey = 'calendarUndatedEntries'
const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Date', 'due'),
  aField('Textfield', 'notes'),
]
/** Where the user of these tests lives. Each lies in a week with the day before or the day after. */
const today = Temporal.Now.plainDateISO('Europe/Berlin')
/**
 * The Wednesday of a week that begins on Sunday. `dayOfWeek` is 7 on Sunday, and 7 % 7 = 0 adds
 * three days; Saturday is 6 and takes three away. So the days beside it lie in the same week.
 */
const middleOfWeek = today.add({ days: 3 - (today.dayOfWeek % 7) }).toString()

/**
 * Entries are whole days on that Wednesday unless `values` at the same index says otherwise. The
 * name serves as the title and as the id by which tests find an entry.
 */
async function open(names: readonly string[], mode: string, isPanelInLink?: boolean, values: EntryValues[] = []) {
  const entries = names.map((name, index) =>
    anEntry(name, {
      displayString: name,
      title_text: name,
      due_date: middleOfWeek,
      due_hasTime: false,
      ...values[index],
    } as EntryValues),
  )
  const opened = await openTestPage({
    elements,
    entries,
    views: [
      {
        id: 1,
        uuid: 'plan',
        listId,
        name: 'Plan',
        isPublic: true,
        type: viewTypes.CALENDAR,
        settings: { view: mode },
      },
    ],
  })
  const { application, store, show } = opened
  const docks = application.get('TavrikUiDialogService')
  // Left out, the argument leaves the dock settings untouched, which is the case of somebody who
  // came without a link. False is different: it closes the panel expressly.
  if (isPanelInLink !== undefined)
    docks.setDockSettings({
      [panelKey]: {
        dockMode: isPanelInLink ? 'innerLeft' : 'none',
        isOpen: isPanelInLink,
        sortOrder: 0,
        isSetByLink: true,
      },
    })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId }).loadPreferred())
  const filterTree$ = ObservableValue<FilterTree | null>(null)
  const context = makeTestContext({ view, filterTree$, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', width: '1200px', height: '700px' }}>
      <CalendarView context={context} />
    </div>,
  )
  // Finds a button by its label or else by its text, which must match in full. If there is none,
  // nothing is pressed and no error is thrown; the expectation after it has to notice.
  const press = (name: string) =>
    [...place.querySelectorAll<HTMLElement>('button')]
      .find(button => (button.ariaLabel ?? button.textContent)?.trim() === name)
      ?.click()
  return {
    ...opened,
    context,
    docks,
    filterTree$,
    place,
    press,
    // Counts what is drawn, not what is loaded.
    count: () => place.querySelectorAll('[data-event]').length,
  }
}

test('a day of the planner shows twenty entries until somebody asks for more, and so does the next week', async () => {
  const { count, press } = await open(
    Array.from({ length: 25 }, (_, index) => `Task ${index}`),
    'weekPlanner',
  )
  await expect.poll(count).toBe(20)
  press('5 more')
  await expect.poll(count).toBe(25)
  // All 25 entries lie in one week, so the next one is empty. Coming back shows 20 again: the wish
  // for more does not outlast the turning of pages.
  press('Forward')
  await expect.poll(count).toBe(0)
  press('Back')
  await expect.poll(count).toBe(20)
})

test('whoever has today in sight sees the day there after a flight', async () => {
  const { place, server } = await open([], 'day')
  const readDay = () => place.querySelector('.tavrik-calendar__title')?.textContent
  const nameDay = (day: Temporal.PlainDate) => day.toLocaleString('en', { month: 'long', day: 'numeric' })
  const isMorning = Temporal.Now.zonedDateTimeISO('Europe/Berlin').hour < 12
  // Picks a zone where the date differs from Berlin's at any hour. Pago Pago is 12 or 13 hours
  // behind, so before noon in Berlin it is still yesterday there. Kiritimati is 12 or 13 hours
  // ahead, so from noon on it is already tomorrow.
  const [timezone, days] = isMorning ? ['Pacific/Pago_Pago', -1] : ['Pacific/Kiritimati', 1]
  await expect.poll(readDay).toContain(nameDay(today))
  // Only the user's time zone changes; the calendar has to move to the other day by itself.
  await server.change(step => {
    const user = step.get('CURRENT_USER', {})
    if (user) step.set('CURRENT_USER', {}, { ...user, timezone })
  })
  await expect.poll(readDay).toContain(nameDay(today.add({ days })))
})

test('“Today” brings the planner back to the day, also within its week', async () => {
  const { place, press } = await open([], 'weekPlanner')
  await expect.poll(() => place.querySelector('time[aria-current=date]')).toBeTruthy()
  ;(place.firstElementChild as HTMLElement).style.width = '400px'
  // An element that is missing gives an empty box at zero. With both missing, `isInSight` is
  // false, as 0 < 0 does not hold.
  const boxOf = (selector: string) => place.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect()
  const isInSight = () => {
    const [day, planner] = [boxOf('time[aria-current=date]'), boxOf('.tavrik-calendar-planner')]
    // The left edge decides: a day cut off at the right still counts as in sight.
    return planner.left <= day.left && day.left < planner.right
  }
  const scrollTo = (left: number) => place.querySelector('.tavrik-calendar-planner')?.scrollTo({ left })
  // Today may be any day of the week, so no single position surely hides it. The far right is
  // tried first, and if today is still in sight there, the start. It is repeated because the
  // narrow width may not have taken effect yet.
  await expect
    .poll(() => {
      scrollTo(2000)
      if (isInSight()) scrollTo(0)
      return isInSight()
    })
    .toBe(false)
  press('Today')
  await expect.poll(isInSight).toBe(true)
})

test('the days of a narrow week stand below their names, however much is counted there', async () => {
  const { place } = await open(['Logo'], 'week')
  const lefts = (selector: string) =>
    [...place.querySelectorAll(selector)].map(each => Math.round(each.getBoundingClientRect().left))
  await expect.poll(() => lefts('h3')).toHaveLength(7)
  ;(place.firstElementChild as HTMLElement).style.width = '600px'
  // Longer names would widen their columns if these did not share their widths with the columns of
  // hours.
  for (const name of place.querySelectorAll('h3')) name.append('15/111')
  // Rounded to whole pixels, the left edges of the seven names and of the seven columns must
  // agree.
  await expect.poll(() => lefts('h3')).toEqual(lefts('[data-hours]'))
})

test('whoever turns the pages and comes back finds today as the day, not the first one of its week', async () => {
  const { place, press } = await open([], 'weekPlanner')
  const title = () => place.querySelector('.tavrik-calendar__title')?.textContent
  await expect.poll(title).toBeTruthy()
  press('Forward')
  press('Back')
  // The mode changes only after the week has been left and entered again, when the first day of
  // the week could have taken the place of today.
  press('Day')
  const { year, month, day } = today
  // `Date` counts months from 0. Both it and the format use the browser's own zone, so the day
  // cannot slip.
  const named = new Intl.DateTimeFormat('en', { dateStyle: 'long' }).format(new Date(year, month - 1, day))
  await expect.poll(title).toBe(named)
})

test('paper shows the weeks of the month, and afterwards the screen shows what it did, also when somebody prints twice', async () => {
  const { place, press } = await open([], 'month')
  const title = () => place.querySelector('.tavrik-calendar__title')?.textContent
  // Weeks may be in the document and yet hidden, so those with `visibility: hidden` are left out.
  const weeks = () =>
    [...place.querySelectorAll('.tavrik-calendar-week')].filter(week =>
      week.checkVisibility({ visibilityProperty: true }),
    ).length
  const firstInSight = () => Math.round(place.querySelector('.ui-virtual-scroller')?.scrollTop ?? 0)
  await expect.poll(weeks).toBeGreaterThan(0)
  // The month after this one, so that a return to the present after printing would be noticed.
  const next = today.with({ day: 1 }).add({ months: 1 })
  press('Forward')
  await expect.poll(title).toBe(next.toLocaleString('en', { month: 'long', year: 'numeric' }))
  const before = { title: title(), top: firstInSight() }
  // The days before the first in its week count too. A month of 30 days that begins on a Saturday
  // needs (6 + 30) / 7, rounded up to 6 weeks; one of 28 days from a Sunday needs 4.
  const weeksOfMonth = Math.ceil(((next.dayOfWeek % 7) + next.daysInMonth) / 7)
  // The second round begins from what the first one left behind.
  for (const _print of [1, 2]) {
    window.dispatchEvent(new Event('beforeprint'))
    await expect.poll(weeks).toBe(weeksOfMonth)
    window.dispatchEvent(new Event('afterprint'))
  }
  // The title alone would not do: the same month can be shown at another scroll position.
  await expect.poll(firstInSight).toBe(before.top)
  expect(title()).toBe(before.title)
})

const lying = { width: 1050, height: 715 }
const upright = { width: 1050, height: 1540 }
// The last two columns are the room below the title and the number of hours printed. On the low
// page the short day gets 10 hours, while entries near both midnights need all 24. On the high
// page all 24 fit, even for the short day.
test.each([
  // Below the title so much is left, in pixels.
  ['09:00', '16:30', 'lies', lying, 570, 10],
  ['00:10', '23:50', 'lies', lying, 570, 24],
  ['09:00', '16:30', 'is upright', upright, 1390, 24],
])('a week with entries from %s to %s fits on one page that %s', async (first, last, _case, paper, room, hours) => {
  await page.viewport(paper.width, paper.height)
  onTestFinished(() => page.viewport(414, 896))
  // The times are meant in Berlin and stored as instants, so the test does not depend on the zone
  // of the machine.
  const timed = (time: string) => ({
    due_hasTime: true,
    due_date: Temporal.PlainDate.from(middleOfWeek)
      .toZonedDateTime({ timeZone: 'Europe/Berlin', plainTime: time })
      .toInstant()
      .toString(),
  })
  const { place } = await open(['First', 'Last'], 'week', undefined, [timed(first), timed(last)])
  // Both entries must be there before the medium changes, as the printed hours depend on them.
  await expect.poll(() => place.querySelectorAll('[data-event]')).toHaveLength(2)
  onTestFinished(() => sendToBrowser('Emulation.setEmulatedMedia', { media: '' }))
  await sendToBrowser('Emulation.setEmulatedMedia', { media: 'print' })
  const boxOf = (selector: string) => (place.querySelector(selector) as Element).getBoundingClientRect()
  const column = boxOf('[data-hours]')
  // Measured from the top of the row of names to the bottom of the hours, with 8 pixels of
  // tolerance.
  expect(column.bottom - boxOf('.tavrik-calendar-hours__head').top).toBeLessThanOrEqual(room + 8)
  // Hours left out on paper may still be in the list, so only visible ones count.
  const names = [...place.querySelectorAll('.tavrik-calendar-hours__axis > li')].filter(name => name.checkVisibility())
  expect(names).toHaveLength(hours)
  // Each begins at its hour.
  for (const [name, time] of Object.entries({ First: first, Last: last })) {
    const [hour = 0, minute = 0] = time.split(':').map(Number)
    // With 10 hours the axis begins at 8, so 9 o'clock is the line at index 1 and 16 o'clock the
    // one at index 8. With 24 the hour is the index.
    const line = names[hour - (hours === 24 ? 0 : 8)]?.getBoundingClientRect() ?? new DOMRect()
    // Minutes are a share of the line's height: 16:30 begins half a line below 16. Precision 0
    // allows less than half a pixel.
    expect(boxOf(`[data-event=${name}]`).top).toBeCloseTo(line.top + (line.height * minute) / 60, 0)
  }
})

test.each([
  ['everybody', undefined, false],
  ['a link with it', true, true],
  ['a link without it', false, false],
])('for %s the panel of entries without a date is there: %s', async (_case, isPanelInLink, isThere) => {
  const { place, press, docks } = await open([], 'month', isPanelInLink)
  const isShown = () => place.querySelector('.tavrik-calendar-panel') !== null
  // The first button shows that the calendar is drawn. Before that, a missing panel would prove
  // nothing.
  await expect.poll(() => place.querySelector('button')).toBeTruthy()
  // Not polled: the panel has to be right from the start, without appearing or vanishing later.
  expect(isShown()).toBe(isThere)
  const before = docks.getDockSettingsForKey(panelKey).isOpen
  press('Without a date')
  await expect.poll(isShown).toBe(!isThere)
  // The preview of a published list makes its link from this.
  expect(docks.getDockSettingsForKey(panelKey).isOpen).toBe(isPanelInLink === undefined ? before : !isThere)
})

test('an entry is moved by keys alone, and Escape leaves it where it was', async () => {
  const { place, store } = await open(['Logo'], 'month')
  const day = () => place.querySelector('[data-event=Logo]')?.closest('section')?.querySelector('time')?.dateTime
  await expect.poll(day).toBe(middleOfWeek)
  // Space picks the entry up, the arrow carries it one day on, and the last key either drops it or
  // gives up.
  const moveOn = async (last: string) => {
    place.querySelector<HTMLElement>('[data-event=Logo]')?.focus()
    await userEvent.keyboard(` {ArrowRight}${last}`)
  }
  const next = Temporal.PlainDate.from(middleOfWeek).add({ days: 1 }).toString()
  await moveOn(' ')
  // The store is asked first and the grid after it, so a move that was only drawn does not pass.
  await expect
    .poll(async () => ((await store.entry({ listId, uuid: 'Logo' }).load()) as EntryValues).due_date)
    .toBe(next)
  await expect.poll(day).toBe(next)
  await moveOn('{Escape}')
  // Without waiting for the release, the old day could be read while the entry is still held.
  await expect.poll(() => place.querySelector('.is-held')).toBeNull()
  await expect.poll(day).toBe(next)
})

test('the server hears where an entry was grabbed: a colleague may have moved it while it was held', async () => {
  const { place, store, server } = await open(['Logo'], 'month')
  const find = () => place.querySelector<HTMLElement>('[data-event=Logo]')
  await expect.poll(find).toBeTruthy()
  find()?.focus()
  await userEvent.keyboard(' {ArrowRight}')
  // The colleague's change must fall into the time of holding, so the test waits until the entry
  // is held.
  await expect.poll(() => place.querySelector('.is-held')).not.toBeNull()
  const entry = store.entry({ listId, uuid: 'Logo' })
  // The day before, while the keys carry the entry to the day after: the three dates cannot be
  // confused.
  const theirs = Temporal.PlainDate.from(middleOfWeek).subtract({ days: 1 }).toString()
  await server.doElsewhere(entry.update({ due_date: theirs } as never))
  await expect.poll(async () => ((await entry.load()) as EntryValues).due_date).toBe(theirs)
  // Watched only from here, so the colleague's update is not among the calls and the drop is the
  // first.
  const dispatch = vi.spyOn(store, 'dispatch')
  await userEvent.keyboard(' ')
  await expect.poll(() => dispatch.mock.calls.length).toBe(1)
  // `seen` carries the Wednesday of the grab, not the Tuesday that the store holds by now.
  expect(dispatch.mock.calls[0]?.[0]).toMatchObject({ payload: { seen: { due_date: middleOfWeek } } })
})

test('an entry that is pulled to the next day keeps its time, and its end goes to the nearest line, though the hand was not quite steady', async () => {
  const { place, store } = await open(['Logo'], 'week')
  const entry = store.entry({ listId, uuid: 'Logo' })
  // Written with three digits of milliseconds, because the stored dates are compared as text.
  const at = (days: number, plainTime = '10:00') =>
    Temporal.PlainDate.from(middleOfWeek)
      .add({ days })
      .toZonedDateTime({ timeZone: 'Europe/Berlin', plainTime })
      .toInstant()
      .toString({ fractionalSecondDigits: 3 })
  // `open` makes entries of whole days; this one gets a time first, so that it stands among the
  // hours.
  await store.dispatch(entry.update({ due_date: at(0), due_hasTime: true }))
  const find = () => place.querySelector<HTMLElement>('[data-hours] [data-event=Logo]')
  await expect.poll(find).toBeTruthy()
  const event = find() as HTMLElement
  const days = [...place.querySelectorAll<HTMLElement>('[data-hours]')]
  // The entry lies on Wednesday, so there is always a column after its own.
  const next = days[days.findIndex(day => day.contains(event)) + 1] as HTMLElement
  // Three pixels below, where another quarter of an hour has begun.
  await userEvent.dragAndDrop(event, next, { sourcePosition: { x: 20, y: 13 }, targetPosition: { x: 20, y: 617 } })
  // Exactly 10:00 on the next day: the few pixels of difference must not change the time.
  await expect.poll(async () => ((await entry.load()) as EntryValues).due_date).toBe(at(1))
  await expect.poll(() => next.querySelector('[data-event=Logo]')).toBeTruthy()
  const end = next.querySelector('[data-event=Logo] [data-pull=end]') as HTMLElement
  // The lower edge is pulled within the same day, so only the end changes, and it lands on a full
  // line at 12:00.
  await userEvent.dragAndDrop(end, next, { targetPosition: { x: 20, y: 717 } })
  await expect.poll(async () => ((await entry.load()) as EntryValues).due_endDate).toBe(at(1, '12:00'))
})

test('what began in the evening before the week says until when it goes on, not the hour of that evening', async () => {
  // Three days before Wednesday is the Sunday on which the shown week begins. The watch runs from
  // Saturday 22:00 to Sunday 06:00, so just its end falls into the week.
  const sunday = Temporal.PlainDate.from(middleOfWeek).subtract({ days: 3 })
  const at = (day: Temporal.PlainDate, plainTime: string) =>
    day.toZonedDateTime({ timeZone: 'Europe/Berlin', plainTime }).toInstant().toString()
  const night = { due_date: at(sunday.subtract({ days: 1 }), '22:00'), due_endDate: at(sunday, '06:00') }
  const { place } = await open(['Night watch'], 'week', undefined, [{ ...night, due_hasTime: true } as EntryValues])
  // Some locales put a narrow no-break space before AM or PM, which would not match an ordinary
  // one.
  const read = () => place.querySelector('[data-event]')?.textContent?.replaceAll('\u202f', ' ')
  await expect.poll(read).toMatch(/^Night watch until 0?6:00/)
})

test('the words of a night shift stand in sight, though it began above the hours that are', async () => {
  const at = (plainTime: string) =>
    Temporal.PlainDate.from(middleOfWeek)
      .toZonedDateTime({ timeZone: 'Europe/Berlin', plainTime })
      .toInstant()
      .toString()
  const night = { due_date: at('01:00'), due_endDate: at('14:00'), due_hasTime: true } as EntryValues
  const { place } = await open(['Night'], 'week', undefined, [night])
  const wordsAreBelow = () => {
    const shift = place.querySelector('[data-hours] [data-event=Night]')
    // Several nested elements can have the same text. The last one in document order is the
    // innermost, so its box is that of the words and not of the whole shift.
    const words = [...(shift?.querySelectorAll('*') ?? [])].findLast(({ textContent }) => textContent === 'Night')
    const names = place.querySelector('h3')?.getBoundingClientRect()
    const top = words?.getBoundingClientRect().top ?? 0
    // While the shift is missing, infinity keeps the condition false and the polling goes on.
    const begin = shift?.getBoundingClientRect().top ?? Number.POSITIVE_INFINITY
    // Two things must hold together: the shift begins above the row of names, and its words stand
    // below that row.
    return names && begin < names.top && top > names.bottom
  }
  await expect.poll(wordsAreBelow).toBe(true)
})

test('a double click on a day adds an entry there, unless it has begun on another entry', async () => {
  const { place, server } = await open(['Logo'], 'month')
  // The Thursday of the same week, by the same reckoning as `middleOfWeek`, so it differs from the
  // day of the existing entry.
  const nextDay = today.add({ days: 4 - (today.dayOfWeek % 7) }).toString()
  const find = (selector: string) => place.querySelector<HTMLElement>(selector)
  await expect.poll(() => find('[data-event=Logo]')).toBeTruthy()
  const logo = find('[data-event=Logo]') as HTMLElement
  // As when its details open beside the calendar: the second click meets the day.
  logo.addEventListener('click', () => logo.style.setProperty('pointer-events', 'none'))
  // The first click lands on the entry, which then lets the pointer through, so the second lands
  // on Wednesday. No entry may come of it.
  await userEvent.dblClick(logo)
  await userEvent.dblClick(find(`[data-pull=new][data-tavrik-calendar-view-date="${nextDay}"]`) as HTMLElement)
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Repair{Enter}')
  // Takes the first creation that reached the server. One made by the double click on the entry
  // would come first and carry Wednesday's date.
  const findMade = () => server.actions.find(({ action }) => action === 'CREATE_LIST_ENTRY')?.payload
  await expect.poll(findMade).toMatchObject({ title_text: 'Repair', due_date: nextDay })
})

test('a new entry stays in sight where the search does not find it, holds no word of it, and goes with the next search', async () => {
  const { context, filterTree$, place, server } = await open(['Logo', 'Box'], 'week')
  // One term over all elements, as a search field would set it.
  const search = (text: string) =>
    filterTree$.setValue({ AND: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text }] } })
  // The order is that of this list and not of the screen, so the comparisons do not depend on the
  // arrangement.
  const names = () => ['Logo', 'Box', 'Repair'].filter(name => place.textContent?.includes(name))
  await expect.poll(names).toEqual(['Logo', 'Box'])
  search('Logo')
  await expect.poll(names).toEqual(['Logo'])
  // Created by command while the search for “Logo” is still on, which the new title does not
  // match.
  context.commands.createEntry()
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Repair{Enter}')
  await expect.poll(names).toEqual(['Logo', 'Repair'])
  const made = server.actions.find(({ action }) => action === 'CREATE_LIST_ENTRY')?.payload as EntryValues
  // The word searched for must not have been filled in, neither in the title nor in the notes.
  expect([made.title_text, made.notes_text]).toEqual(['Repair', undefined])
  search('Box')
  await expect.poll(names).toEqual(['Box'])
})
