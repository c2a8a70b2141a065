/*
 * Drives the date controls in a browser with keys, clicks and pointer events, and checks the
 * observables that were handed to them as well as what the page shows. A test gets its scope from
 * startKit, which also sets the texts by which fields and buttons are found, and draws with show.
 * Values change with the event, but the page is drawn later: steps that need the new page wait
 * with settled, drawn or a poll. Times are read and written in UTC to the minute, so the expected
 * texts hold on any machine.
 */
import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, setTexts } from '#client/core'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { Form, makeForm } from '../field/form'
import type { DateTime, RangeSelectionMode } from './calendar-logic'
import { DatePicker } from './date-picker'
import { DateTimeInput } from './date-time-input'
import { DateTimePicker } from './date-time-picker'

const at = (text: string): DateTime => Temporal.ZonedDateTime.from(`${text}[UTC]`)
/**
 * The way back from at: the zone and the seconds go, and null stays null, so that an emptied date
 * can be compared too.
 */
const write = (date: DateTime | null) => date?.toPlainDateTime().toString({ smallestUnit: 'minute' }) ?? null

function startKit() {
  setTexts(texts)
  const application = withDialogs(pageServices())
  // Answers for the system of the machine, whose own setting would otherwise decide whether things
  // move during a test.
  application.get('TavrikGlobalEventService').userPrefersReducedMotion = () => true
  return { scope: applicationScope(application), dialogs: application.get('TavrikUiDialogService') }
}
/**
 * Null for a day that is not on the page, in spite of the cast. Some tests wait for just that to
 * change.
 */
const dayButton = (day: string) => document.querySelector(`[data-day="${day}"] button`) as HTMLElement
/**
 * The whole text has to match: '2026' finds the button of the year and not 'May 2026'.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    each => each.textContent === name || each.ariaLabel === name,
  ) as HTMLElement
/**
 * The name joins the label of the control and its half, as in 'Due, date' and 'Due, time'.
 */
const field = (name: string) => document.querySelector(`[aria-label="${name}"]`) as HTMLInputElement
const settled = async () => {
  await painted()
  await drawn()
}

function openRange(start: string, end: string, mode: RangeSelectionMode = 'selectStartDate') {
  const { scope } = startKit()
  const startDate$ = ObservableValue<DateTime | null>(at(start))
  const endDate$ = ObservableValue<DateTime | null>(at(end))
  const selectionMode$ = ObservableValue(mode)
  show(
    <DatePicker startDate$={startDate$} endDate$={endDate$} selectionMode$={selectionMode$} isRangeSelection />,
    scope,
  )
  // Reads the observables at each call, so it can be taken before a gesture and asked after it.
  return { range: () => [write(startDate$.getValue()), write(endDate$.getValue())] }
}

/** By the pointer itself, in pixels from the middle of each day. */
async function drag(from: string, to: string | null, jitter = 0) {
  const middleOf = (day: string) => {
    const { x, y, width, height } = dayButton(day).getBoundingClientRect()
    return { clientX: x + width / 2, clientY: y + height / 2 }
  }
  // Both places are measured before the first event, so a redraw during the gesture can't shift
  // them.
  const at = middleOf(from)
  // Without a day to end on, the pointer is let go in the corner of the window, outside the
  // calendar.
  const end = to ? middleOf(to) : { clientX: 1, clientY: 1 }
  const tell = (type: string, place: object, target: EventTarget) =>
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, pointerType: 'touch', ...place }))
  tell('pointerdown', at, dayButton(from))
  // A first small move from the middle of the day. In the cases below 4 pixels still make a click,
  // while 6 begin a range.
  tell('pointermove', { ...at, clientX: at.clientX + jitter }, window)
  tell('pointermove', end, window)
  tell('pointerup', end, window)
  // Pointer events that a script sends bring no click with them, so the one that follows a release
  // on the same day is added here.
  if (from === to) dayButton(from).click()
  await settled()
}

test('a day of the next month that is pressed twice stays chosen, though the page turns', async () => {
  const { range } = openRange('2026-03-05T14:30', '2026-04-08T14:30')
  // The first press may turn the page to April, and then the second falls on the same spot of the
  // screen, where another day can stand by now.
  await userEvent.dblClick(dayButton('2026-04-01'))
  await settled()
  expect(range()[0]).toBe('2026-04-01T14:30')
})

test('a click sets the end that is being edited', async () => {
  const { range } = openRange('2026-03-05T14:30', '2026-03-08T14:30')
  await userEvent.click(dayButton('2026-03-12'))
  // The start is being edited. It goes from the 5th to the 12th, behind the end on the 8th, so the
  // end moves by the same 7 days to the 15th.
  expect(range()).toEqual(['2026-03-12T14:30', '2026-03-15T14:30'])
})

// Each row has the day of the press, the day of the release, the pixels of the first move, and the
// start and end that follow. Times belong to the ends and not to the order of the gesture: from
// the 20th back to the 14th, the earlier day gets 14:30 and the later one 09:00. A release outside
// leaves the old range. The last row is a mere click, which moves the start to the 7th and leaves
// the end alone.
test.each<[string, string, string | null, number, string[]]>([
  ['backwards', '2026-03-20', '2026-03-14', 0, ['2026-03-14T14:30', '2026-03-20T09:00']],
  ['out of the calendar', '2026-03-20', null, 0, ['2026-03-05T14:30', '2026-03-08T09:00']],
  ['and back to one day', '2026-03-20', '2026-03-20', 6, ['2026-03-20T14:30', '2026-03-20T09:00']],
  ['no further than a click jitters', '2026-03-07', '2026-03-07', 4, ['2026-03-07T14:30', '2026-03-08T09:00']],
])('a range is drawn %s', async (_, from, to, jitter, expected) => {
  const { range } = openRange('2026-03-05T14:30', '2026-03-08T09:00')
  await settled()
  await drag(from, to, jitter)
  expect(range()).toEqual(expected)
})

test('the keyboard reaches every day, and the title leads to months and years', async () => {
  const startDate$ = ObservableValue<DateTime | null>(at('2026-03-19T14:30'))
  show(<DatePicker startDate$={startDate$} />, startKit().scope)
  dayButton('2026-03-19').focus()
  // From 19 March two weeks down lead to 2 April, one day on to the 3rd, and a month on to 3 May.
  // That is a Sunday, where the week begins here, so Home stays on it.
  for (const key of ['{ArrowDown}', '{ArrowDown}', '{ArrowRight}', '{PageDown}', '{Home}', '{Enter}']) {
    await userEvent.keyboard(key)
    // The next key goes to the day that has the focus, which may first have to be drawn on a new
    // page.
    await settled()
  }
  expect(write(startDate$.getValue())).toBe('2026-05-03T14:30')

  // Up from the days to the months and on to the years, then down again through 2027 and January.
  for (const name of ['May 2026', '2026', '2027', 'January']) {
    await userEvent.click(button(name))
    await settled()
  }
  expect(dayButton('2027-01-15')).not.toBe(null)
  // Turning pages chooses nothing.
  expect(write(startDate$.getValue())).toBe('2026-05-03T14:30')
})

// The whole year passes 0002, 0020 and 0203 on its way to 2031, and the short one ends as 0031. A
// value that begins with 0 is held back as unfinished, so the short year is taken at the blur,
// where it is read as 2031.
test.each([
  ['whole', '12242031', '2031-12-24'],
  ['short', '122431', '2031-12-24'],
])('a year that is typed into the field of the browser, %s', async (_, keys, day) => {
  const value$ = ObservableValue<DateTime | null>(null)
  show(<DateTimeInput label="Due" value$={value$} showNativePickerIcons />, startKit().scope)
  field('Due, date').focus()
  for (const key of keys) {
    await userEvent.keyboard(key)
    // Draws between the keys, since that is when the stored value could replace a year that is
    // half typed.
    await drawn()
  }
  field('Due, date').blur()
  await drawn()
  expect([field('Due, date').value, value$.getValue()?.toPlainDate().toString()]).toEqual([day, day])
})

function showForm() {
  const { scope } = startKit()
  const form = makeForm(scope)
  const value$ = ObservableValue<DateTime | null>(null)
  // The input finds the form around it and registers its problem there. That is how the form can
  // refuse a date while the value is null, as it is for an empty field.
  show(
    <Form of={form}>
      <DateTimeInput label="Due" value$={value$} showNativePickerIcons />
    </Form>,
    scope,
  )
  return form
}

test('a date without its year, typed into the field of the browser, does not go with a form as none', async () => {
  const form = showForm()
  field('Due, date').focus()
  // For a day without its year the browser reports an empty value, as if there were none. Its
  // badInput flag tells the two apart, and the field looks at it after each key.
  await userEvent.keyboard('1224')
  expect(form.check()).toBe(false)
  // The field has not been left, so the message is due because the form shows its errors.
  await expect.poll(() => document.querySelector('[role=alert]')).not.toBeNull()
  await userEvent.fill(field('Due, date'), '2031-12-24')
  await expect.poll(() => form.check()).toBe(true)
})

test('a time that is typed beside a day without its year, in fields of the browser, waits for the year', async () => {
  const value$ = ObservableValue<DateTime | null>(null)
  show(<DateTimeInput label="Due" value$={value$} showTime showNativePickerIcons />, startKit().scope)
  field('Due, date').focus()
  await userEvent.keyboard('1224')
  await userEvent.fill(field('Due, time'), '10:30')
  field('Due, time').blur()
  await settled()
  // Taken at once, 10:30 would become a time of today, and the half typed day would be drawn over.
  // So the value stays null while both fields keep what was typed.
  expect([field('Due, date').validity.badInput, field('Due, time').value, value$.getValue()]).toEqual([
    true,
    '10:30',
    null,
  ])
  // Once the day can be read, it is joined with the time that was waiting.
  await userEvent.fill(field('Due, date'), '2031-12-24')
  expect(write(value$.getValue())).toBe('2031-12-24T10:30')
})

test('a date that was forgotten can be typed after the form has asked for it', async () => {
  const form = showForm()
  // Errors are shown from the start, so the message can come and go between keys and draw the
  // field anew. What has been typed of the date has to survive that.
  form.showErrors$.setValue(true)
  field('Due, date').focus()
  for (const key of '12242031') {
    await userEvent.keyboard(key)
    await settled()
  }
  expect(field('Due, date').value).toBe('2031-12-24')
})

test('what is typed counts at once, keeps the other half, and stays to be mended when it can’t be read', async () => {
  const value$ = ObservableValue<DateTime | null>(at('2026-03-19T14:30'))
  show(<DateTimeInput label="Due" value$={value$} showTime />, startKit().scope)
  await userEvent.fill(field('Due, date'), '4/2/26')
  expect(write(value$.getValue())).toBe('2026-04-02T14:30')
  await userEvent.fill(field('Due, time'), '9:05')
  expect(write(value$.getValue())).toBe('2026-04-02T09:05')
  // Leaving the time field commits it, and the text is written out in full: '9:05' becomes '9:05
  // AM', as '4/2/26' became '04/02/2026' before.
  await userEvent.click(field('Due, date'))
  expect([field('Due, date').value, field('Due, time').value]).toEqual(['04/02/2026', '9:05 AM'])

  await userEvent.fill(field('Due, time'), '12:75')
  await userEvent.click(field('Due, date'))
  await settled()
  // No hour has a minute 75. The text stays and is marked once the field is left, while the value
  // is still the one from before the typing.
  expect([field('Due, time').value, field('Due, time').ariaInvalid, write(value$.getValue())]).toEqual([
    '12:75',
    'true',
    '2026-04-02T09:05',
  ])
  await userEvent.fill(field('Due, date'), '')
  expect(value$.getValue()).toBe(null)
  // The value was null in between, so 09:05 comes from the time that the input remembers.
  await userEvent.fill(field('Due, date'), '4/6/26')
  expect(write(value$.getValue())).toBe('2026-04-06T09:05')
})

test('a text that can’t be read in the end leaves the date that stood there, not one that its beginning names', async () => {
  const value$ = ObservableValue<DateTime | null>(at('2027-01-03T14:30'))
  show(<DateTimeInput label="Due" value$={value$} showTime />, startKit().scope)
  await userEvent.click(field('Due, date'))
  await userEvent.keyboard('1/4/14')
  // Each key counts at once, so '1/4/14' is a date of 2014 for a moment. With ' - 17' behind it
  // nothing can be read, and the value that stood there at the focus returns.
  expect(value$.getValue()?.year).toBe(2014)
  await userEvent.keyboard(' - 17')
  expect([field('Due, date').value, write(value$.getValue())]).toEqual(['1/4/14 - 17', '2027-01-03T14:30'])
})

test('a day that is pressed after the date was emptied keeps its time', async () => {
  const startDate$ = ObservableValue<DateTime | null>(at('2026-03-19T14:30'))
  show(<DateTimePicker startDate$={startDate$} />, startKit().scope)
  await settled()
  startDate$.setValue(null)
  await settled()
  // An empty picker shows the present month, so the day to press depends on the clock and only the
  // time is compared.
  await userEvent.click(dayButton(`${Temporal.Now.plainDateISO().toPlainYearMonth()}-15`))
  expect(write(startDate$.getValue())).toMatch(/T14:30$/)
})

// A message of null means that the form may be saved. With required set to false the order of the
// two dates is not checked either.
test.each<[string, object, string | null, string | null, boolean, string | null]>([
  ['nothing', {}, null, null, false, 'A value is missing'],
  ['a range without an end', {}, '2026-03-05T14:30', null, true, 'A value is missing'],
  [
    'a range that ends before it starts',
    {},
    '2026-03-05T14:30',
    '2026-03-04T14:30',
    true,
    'The end lies before the start',
  ],
  ['the same, where no date is needed', { required: false }, '2026-03-05T14:30', '2026-03-04T14:30', true, null],
  ['a date', {}, '2026-03-05T14:30', null, false, null],
])('a form with %s', async (_, more, start, end, isRange, message) => {
  const { scope } = startKit()
  const form = makeForm(scope)
  // Never fits whatever type the props ask for, which spares a cast for each of the two.
  const [startDate$, endDate$] = [start, end].map(date => ObservableValue<DateTime | null>(date ? at(date) : null)) as [
    never,
    never,
  ]
  show(
    <Form of={form}>
      <DateTimePicker
        startDate$={startDate$}
        endDate$={endDate$}
        isRangeSelection$={ObservableValue(isRange)}
        {...more}
      />
    </Form>,
    scope,
  )
  expect(form.check()).toBe(message === null)
  await settled()
  expect(document.querySelector('.tavrik-form-error-message')?.textContent ?? null).toBe(message)
})

test('a start that is typed behind the end takes that along, and gives it back', async () => {
  const startDate$ = ObservableValue<DateTime | null>(at('2027-01-05T10:00'))
  const endDate$ = ObservableValue<DateTime | null>(at('2027-01-05T10:30'))
  const isRange$ = ObservableValue(true)
  show(<DateTimePicker startDate$={startDate$} endDate$={endDate$} isRangeSelection$={isRange$} />, startKit().scope)
  const range = () => [write(startDate$.getValue()), write(endDate$.getValue())]
  await userEvent.click(field('Start, time'))
  await userEvent.keyboard('12:00')
  // Reckoned from the pair that stood there at the focus, 10:00 and 10:30, so the keys on the way
  // to 12:00 don't add up. 12:00 lies behind 10:30, and the end gets the same two hours.
  expect(range()).toEqual(['2027-01-05T12:00', '2027-01-05T12:30'])
  // The next lesson begins when this one used to end.
  await userEvent.fill(field('Start, time'), '10:30')
  // The field kept the focus, so the pair is still 10:00 and 10:30. A start right on the old end
  // moves it by half an hour.
  expect(range()).toEqual(['2027-01-05T10:30', '2027-01-05T11:00'])
  await userEvent.fill(field('Start, time'), '9:45')
  // 9:45 lies before the old end on the same day, so that end returns as it was: 10:30, not 10:15.
  expect(range()).toEqual(['2027-01-05T09:45', '2027-01-05T10:30'])
  // An appointment goes to another day as a whole.
  await userEvent.fill(field('Start, date'), '1/4/2027')
  // The focus on another field takes a new pair, 09:45 and 10:30, and both go back by one day.
  expect(range()).toEqual(['2027-01-04T09:45', '2027-01-04T10:30'])
})

test('a time that is typed beside a day that can’t be read waits until that is mended', async () => {
  const value$ = ObservableValue<DateTime | null>(null)
  show(<DateTimeInput label="Due" value$={value$} showTime />, startKit().scope)
  const state = () => [field('Due, date').value, field('Due, time').value, write(value$.getValue())]
  await userEvent.fill(field('Due, date'), 'Sat 2 Jan 9am-5:30pm')
  await userEvent.fill(field('Due, time'), '9:00')
  // Leaving the field commits it. A time that waits has to keep its text then, though the value is
  // null and would be written as an empty one.
  await userEvent.tab()
  expect(state()).toEqual(['Sat 2 Jan 9am-5:30pm', '9:00', null])
  // The time is right, and says nothing else.
  await expect.poll(() => document.querySelectorAll('[aria-invalid=true]').length).toBe(1)
  expect(field('Due, date').getAttribute('aria-invalid')).toBe('true')
  await userEvent.fill(field('Due, date'), '1/2/2027')
  // The mended day takes the waiting 9:00 with it, without another key in the time field.
  expect(write(value$.getValue())).toBe('2027-01-02T09:00')
})

test('a time alone is one of the other end’s day, not of today', async () => {
  const start$ = ObservableValue<DateTime | null>(at('2027-01-12T14:00'))
  const end$ = ObservableValue<DateTime | null>(null)
  show(<DateTimeInput label="End" value$={end$} other$={start$} showTime />, startKit().scope)
  // With no value of its own, the input takes the day from other$ before it falls back on today.
  await userEvent.fill(field('End, time'), '15:30')
  expect(write(end$.getValue())).toBe('2027-01-12T15:30')
})

test('keys that follow a focus without a press take the place of the whole date', async () => {
  const value$ = ObservableValue<Temporal.ZonedDateTime | null>(at('2026-03-12T10:00'))
  show(<DateTimeInput label="Due" value$={value$} />, startKit().scope)
  // A focus by script sets no caret by a press. The field selects its own text, or the keys would
  // be added to the old date.
  field('Due, date').focus()
  await userEvent.keyboard('4/2/26')
  expect(field('Due, date').value).toBe('4/2/26')
})

test('an end begins where the start is; a duration is the last one used on this device', async () => {
  // The browser keeps this between tests, and a duration left there would take the place of the
  // default.
  localStorage.removeItem('tavrikUiDateTimePicker:last-duration')
  const { scope } = startKit()
  const startDate$ = ObservableValue<DateTime | null>(at('2026-03-05T14:30'))
  const endDate$ = ObservableValue<DateTime | null>(null)
  const first$ = ObservableValue<string | null>(null)
  const second$ = ObservableValue<string | null>(null)
  show(<DateTimePicker startDate$={startDate$} endDate$={endDate$} duration$={first$} />, scope)
  // Without a time selection the default is a day and not an hour.
  expect(first$.getValue()).toBe('1 day')
  await userEvent.click(button('Add an end'))
  await settled()
  // Typed without a click: the picker puts the focus into the field that was just added. The end
  // began as a copy of the start, hence its 14:30.
  await userEvent.keyboard('3/7/26')
  expect(write(endDate$.getValue())).toBe('2026-03-07T14:30')
  // The end is still the one being edited, so the calendar changes it and leaves the start.
  await userEvent.click(dayButton('2026-03-09'))
  expect([write(startDate$.getValue()), write(endDate$.getValue())]).toEqual(['2026-03-05T14:30', '2026-03-09T14:30'])
  await userEvent.click(button('Remove the end'))
  expect(endDate$.getValue()).toBe(null)

  await settled()
  await userEvent.click(button('Add a duration'))
  await settled()
  await userEvent.keyboard('1:30')
  // Hours and minutes are stored as one number with one unit: 60 + 30 = 90.
  expect(first$.getValue()).toBe('90 minute')
  first$.setValue('1 day')
  await settled()
  await userEvent.keyboard('{Control>}a{/Control}2.5')
  await settled()
  await userEvent.click(button('days'))
  await expect.poll(() => document.querySelectorAll('[role=option]')).toHaveLength(6)
  await userEvent.click(
    [...document.querySelectorAll('[role=option]')].find(({ textContent }) => textContent === 'weeks') as Element,
  )
  await expect.poll(() => first$.getValue()).toBe('2 week')
  show(<DateTimePicker startDate$={startDate$} duration$={second$} />, scope)
  // It began as null and takes what the first picker stored, not the default of one day.
  expect(second$.getValue()).toBe('2 week')
})

test('the calendar in a dialog answers with the last day, however it is left', async () => {
  const { dialogs } = startKit()
  const selectedDate$ = ObservableValue(at('2026-03-19T14:30'))
  // Not awaited yet, since the answer comes when the dialog is left.
  const answer = dialogs.show('TavrikUiDatePickerDialog', { selectedDate$ })
  await expect.poll(() => dayButton('2026-03-20')).not.toBe(null)
  await settled()
  await userEvent.click(dayButton('2026-03-20'))
  expect(write(selectedDate$.getValue())).toBe('2026-03-20T14:30')
  // Escape discards nothing here: the answer still carries the day that was pressed.
  await userEvent.keyboard('{Escape}')
  expect(write((await answer)?.date ?? null)).toBe('2026-03-20T14:30')
})
