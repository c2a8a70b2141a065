/** What is dragged in the calendar of a list, and what a colleague does there. */
import type { Locator, Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import type { User } from '#contract/users'
import { dayLength, getZone } from '#shared/dates/zones'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

type DateValues = { date?: string; endDate?: string; duration?: string; hasTime?: boolean }

/** A calendar on a device in that zone, on which it is that day. */
async function openCalendar(today: string, timezoneId: string, view: 'week' | 'month') {
  const opened = await openList({ client })
  const { ask, list, listId, field, runtime, signInSample, url } = opened
  // Works on the server as the person signed in, without going through the page.
  const act = runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const title = field('title').uuid
  const date = field('dueDate').uuid
  act(
    'CREATE_LIST_VIEW',
    { listId, uuid: createUUID() },
    { name: 'Plan', type: viewTypes.CALENDAR, settings: { view }, isPublic: true },
  )
  const { shortId } = await ask('GET lists/:listAllId', list)
  const context = await browser.newContext({ locale: 'en', timezoneId, viewport: { width: 1600, height: 1000 } })
  context.setDefaultTimeout(maxTestWaitMs)
  // Registered right after the context is made, so it is closed even when a later step fails.
  onTestFinished(() => context.close())
  // The cookie signs the page in as mara, so no form has to be filled in.
  await context.addCookies([tokenCookieFor(url, signInSample('mara'))])
  const page = await context.newPage()
  // Moves the clock of the page by a fixed distance, after which it runs on. Noon in UTC falls on
  // the same day in both zones used here: it is early morning in Los Angeles and early afternoon
  // in Berlin. `Date.now` alone is moved, so `new Date()` without arguments still tells the real
  // time.
  await page.addInitScript(
    ahead => {
      const now = Date.now
      Date.now = () => now() + ahead
    },
    Date.parse(`${today}T12:00Z`) - Date.now(),
  )
  // Reads from the server, not from the page. What isn't set comes as null, and so does everything
  // for a name that isn't found, so an entry without a date and a missing one look alike.
  const read = async (name: string) => {
    const entries = (await ask('POST lists/:listAllId/entries/filter', {}, list)) as EntryValues[]
    const entry = entries.find(each => each[`${title}_text`] === name) ?? {}
    return Object.fromEntries(
      (['date', 'endDate', 'duration', 'hasTime'] as const).map(key => [key, entry[`${date}_${key}`] ?? null]),
    )
  }
  return {
    ...opened,
    act,
    page,
    read,
    add: (name: string, values: DateValues) =>
      act(
        'CREATE_LIST_ENTRY',
        { listId, uuid: createUUID() },
        {
          ...toValue(`${title}_text`, name),
          ...Object.fromEntries(Object.entries(values).map(([key, value]) => [`${date}_${key}`, value])),
        },
      ),
    async show() {
      await page.goto(`${url}/c/${shortId}/tasks`)
      await page.getByRole('tab', { name: 'Plan' }).click()
      await page.locator('.tavrik-calendar').waitFor()
    },
    // An entry over several days may be drawn in pieces. The first of them in the document is
    // taken.
    event: (name: string) => page.locator('.tavrik-calendar [data-event]').filter({ hasText: name }).first(),
    // In the week view a date has both a part for whole days and one with hours, so a caller there
    // has to narrow this down.
    day: (day: string) => page.locator(`.tavrik-calendar [data-tavrik-calendar-view-date="${day}"]`),
  }
}

/** To a point of the target, from its upper left corner. */
async function drag(page: Page, dragged: Locator, target: Locator, point = { x: 60, y: 60 }): Promise<void> {
  // Until it stands still: entries come after their days, and what was dropped last finds its place.
  await dragged.hover()
  const from = await dragged.boundingBox()
  const to = await target.boundingBox()
  // Playwright gives null for the box of what isn't visible.
  if (!from || !to) throw new Error('Both have to be in sight')
  const start = { x: from.x + 60, y: from.y + from.height / 2 }
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  // A few pixels first to begin the drag, then the long way in steps, so the calendar gets moves
  // in between and not just one jump.
  await page.mouse.move(start.x + 6, start.y + 6, { steps: 2 })
  await page.mouse.move(to.x + point.x, to.y + point.y, { steps: 8 })
  await page.mouse.up()
}

test.each([
  ['Europe/Berlin', '2027-03-28'],
  ['America/Los_Angeles', '2027-03-14'],
])(
  'in %s entries keep length and time of day over a change of the clocks, with one write a drag',
  async (zone, change) => {
    // Counts from the day of the change in UTC, where each day has the same length: four days
    // before 2027-03-28 is 2027-03-24.
    const dayFrom = (days: number) => new Date(Date.parse(change) + days * dayLength).toISOString().slice(0, 10)
    // Takes the clock as local time in that zone. In Berlin 09:00 is 08:00Z two days before the
    // change and 07:00Z two days after it, so a move by whole multiples of 24 hours would show up
    // as 10:00.
    const at = (days: number, clock: string) =>
      new Date(getZone(zone).momentAt(Date.parse(`${dayFrom(days)}T${clock}Z`))).toISOString()
    const { page, add, show, event, day, read } = await openCalendar(dayFrom(-4), zone, 'month')
    const fair = await add('Fair', { date: dayFrom(-4), endDate: dayFrom(-2), hasTime: false })
    const meeting = await add('Meeting', { date: at(-2, '09:00'), endDate: at(-2, '11:00'), hasTime: true })
    const call = await add('Call', { date: at(-2, '14:00'), duration: '90 minutes', hasTime: true })
    await show()
    const changed: string[] = []
    // Must be there before the wrapped `dispatch` calls it. It lives outside the page and collects
    // the uuid of each entry that is changed.
    await page.exposeFunction('noteChange', (uuid: string) => changed.push(uuid))
    await page.evaluate(() => {
      const { dispatch } = tavrik
      // Put in place after the entries were added, so it notes what the drags cause. Each call is
      // passed on unchanged, and the reload further down removes the wrapper.
      tavrik.dispatch = (...given) => {
        const { action, identifiers } = given[0]
        if (action === 'UPDATE_LIST_ENTRY') Reflect.get(window, 'noteChange')(Reflect.get(identifiers, 'uuid'))
        return dispatch(...given)
      }
    })
    // Held by its first day.
    await drag(page, event('Fair'), day(dayFrom(3)))
    // Both go from two days before the change to two days after it, so the clocks change in
    // between.
    await drag(page, event('Meeting'), day(dayFrom(2)))
    await drag(page, event('Call'), day(dayFrom(2)))
    const none = { endDate: null, duration: null }
    // Seven days on for both ends: from -4 and -2 to 3 and 5.
    await expect.poll(() => read('Fair')).toEqual({ ...none, date: dayFrom(3), endDate: dayFrom(5), hasTime: false })
    await expect
      .poll(() => read('Meeting'))
      .toEqual({ ...none, date: at(2, '09:00'), endDate: at(2, '11:00'), hasTime: true })
    // A length given as a duration stays one. No end date is written in its place.
    await expect
      .poll(() => read('Call'))
      .toEqual({ ...none, date: at(2, '14:00'), duration: '90 minutes', hasTime: true })
    // One write per drag, in the order of the drags. A second write for an end date would appear
    // here as a repeated uuid.
    expect(changed).toEqual([fair.uuid, meeting.uuid, call.uuid])

    await page.reload()
    await day(dayFrom(2)).getByText('Meeting').waitFor()
    expect(await day(dayFrom(2)).innerText()).toMatch(/9:00.*[\s\S]*(2:00 PM|14:00)/)
  },
)

test('an entry without a date is dropped on a time, moved to the whole day, and taken back step by step', async () => {
  const { page, add, show, event, day, read } = await openCalendar('2027-05-12', 'Europe/Berlin', 'week')
  await add('Thanks', {})
  await show()
  const undated = await read('Thanks')
  await page.getByRole('button', { name: 'Without a date' }).click()
  const card = page.locator('.tavrik-calendar-panel .tavrik-badge').filter({ hasText: 'Thanks' }).first()
  // The part of that day which has hours, not the one for whole days.
  const hours = day('2027-05-12').and(page.locator('[data-hours]'))
  // 10.5 * 60 + 5 is 635 pixels down, which at 60 an hour is 10:35. The date expected is 08:30Z,
  // 10:30 in Berlin in summer, so the five pixels over are rounded away.
  await drag(page, card, hours, { x: 60, y: 10.5 * 60 + 5 })
  const timed = { date: '2027-05-12T08:30:00.000Z', endDate: null, duration: null, hasTime: true }
  await expect.poll(() => read('Thanks')).toEqual(timed)
  await card.waitFor({ state: 'hidden' })
  // Onto the part for whole days of the next day. The time is given up, and the date becomes a
  // plain day without a moment.
  await drag(page, event('Thanks'), day('2027-05-13').and(page.locator(':not([data-hours])')), { x: 60, y: 10 })
  await expect.poll(() => read('Thanks')).toEqual({ ...timed, date: '2027-05-13', hasTime: false })
  // The server may have it before the device has heard so.
  await page.waitForFunction(() => tavrik.isQueueEmpty())
  await page.keyboard.press('Control+z')
  // One step after the other: while one is under way, the next is refused.
  await page.getByText('Undone').first().waitFor()
  await expect.poll(() => read('Thanks')).toEqual(timed)
  await page.keyboard.press('Control+z')
  // The second undo takes back the first drop. The date is null again, and the card returns to the
  // panel.
  await expect.poll(async () => (await read('Thanks')).date).toBe(undated.date)
  await card.waitFor()
})

test('when a colleague archives a stored occurrence, the computed one stands in its place again, and opens as its own', async () => {
  const { act, add, ask, day, field, list, listId, page, share, show } = await openCalendar(
    '2027-05-12',
    'Europe/Berlin',
    'month',
  )
  const { id: entryId } = await add('Plants', { date: '2027-05-12', hasTime: false })
  const payload = {
    elementId: field('dueDate').id,
    entryId: entryId as number,
    rule: { type: 'auto', frequency: 'weekly', interval: 1, timezone: 'Europe/Berlin' },
  }
  // Weekly from May 12, so sequence 1 falls on May 19. The next call stores that date as an entry
  // of its own, where it was merely computed before.
  const { rule } = await act('CREATE_RECURRENCE_RULE', { listId }, payload)
  await act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', { listId, id: rule.id }, { sequence: 1 })
  await show()
  const plants = day('2027-05-19').locator('[data-event]')
  await plants.waitFor()
  // The class tells a computed date from a stored one. The stored one has to be seen first, or the
  // change back would prove nothing.
  await expect.poll(() => plants.getAttribute('class')).not.toContain('is-computed')
  const stored = (await ask('POST lists/:listAllId/entries/filter', {}, list)).find(
    ({ occurrence }) => occurrence?.sequence === 1,
  )
  const jonas = await share('jonas', 'listAdmin')
  const entry = { ...list, entryAllId: stored?.uuid as string }
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, entry)
  // The stored entry is gone but the rule still yields the date, so the computed one takes its
  // place, once and not beside the other.
  await expect.poll(() => plants.getAttribute('class')).toContain('is-computed')
  await expect.poll(() => plants.count()).toBe(1)

  await plants.click()
  await page.getByText('Change this one').click()
  // The date of this occurrence, not May 12, with which the series begins.
  await page.getByRole('button', { name: /05\/19\/2027/ }).waitFor()
})

test('who may only read a list sees what a later date of a series says, and is offered no change of it', async () => {
  const { act, add, day, field, listId, page, share, show, url } = await openCalendar(
    '2027-05-12',
    'Europe/Berlin',
    'month',
  )
  const { id: entryId } = await add('Rehearsal', { date: '2027-05-12', hasTime: false })
  await act(
    'CREATE_RECURRENCE_RULE',
    { listId },
    {
      elementId: field('dueDate').id,
      entryId: entryId as number,
      rule: { type: 'auto', frequency: 'weekly', interval: 1, timezone: 'Europe/Berlin' },
    },
  )
  const { token } = await share('jonas', 'readOnlyListUser')
  // Takes the place of mara's cookie before the first visit, so the calendar opens with the rights
  // of jonas.
  await page.context().addCookies([tokenCookieFor(url, token)])
  await show()

  await day('2027-05-19').locator('[data-event]').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('Rehearsal').waitFor()
  await dialog.getByText(/05\/19\/2027/).waitFor()
  // Asked after the date is shown. On a dialog still loading the count would be zero anyway.
  expect(await dialog.getByText(/this one/).count()).toBe(0)
})

test('in a calendar over many lists, what has no date goes from its list onto a day, and alone goes back there', async () => {
  const today = '2027-05-12'
  const { act, add, ask, day, event, field, listId, page, read, url, workspaceId } = await openCalendar(
    ...([today, 'Europe/Berlin', 'month'] as const),
  )
  const trips = (await act('CREATE_LIST', {}, { workspaceId, name: 'Trips', resourceType: 'taskList' })).id
  const fields = await ask('GET lists/:listAllId/elements', { listAllId: trips })
  // The second list has elements of its own, so its title and date are looked up there and not
  // taken from `field`.
  const dateOfTrips = fields.find(({ resourceRole }) => resourceRole === 'dueDate')
  const flight = { [`${fields.find(({ isPrimary }) => isPrimary)?.uuid}_text`]: 'Flight' }
  const onDay = toValue(`${dateOfTrips?.uuid}_date`, '2027-05-20')
  await act('CREATE_LIST_ENTRY', { listId: trips, uuid: createUUID() }, { ...flight, ...onDay })
  await add('Thanks', {})
  // For each list the view is told which of its elements holds the date.
  const sources = [
    { listId, dateElementId: field('dueDate').id },
    { listId: trips, dateElementId: dateOfTrips?.id },
  ]
  const view = { name: 'Both', type: viewTypes.USER_CALENDAR, settings: { viewMode: 'month', sources } }
  const { shortId } = await act('CREATE_USER_VIEW', { uuid: createUUID() }, view)

  await page.goto(`${url}/u/${shortId}`)
  await page.getByRole('button', { name: 'Tasks without a date' }).click()
  const panel = page.locator('aside.tavrik-calendar-panel')
  // The panel shows what has no date in the first list, and after this drop it is empty.
  await drag(page, panel.locator('.tavrik-badge').filter({ hasText: 'Thanks' }), day(today))
  await expect.poll(async () => (await read('Thanks')).date).toBe(today)
  await panel.getByText('Everything has a date').waitFor()

  // Flight belongs to Trips, so the panel of the other list must not take it. Thanks follows by
  // the same way and loses its date, which shows that the panel does take its own.
  await drag(page, event('Flight'), panel, { x: 100, y: 400 })
  await drag(page, event('Thanks'), panel, { x: 100, y: 400 })
  await expect.poll(async () => (await read('Thanks')).date).toBe(null)
  await panel.getByText('Thanks').waitFor()
  // It glides back to where it was.
  await expect.poll(() => day('2027-05-20').getByText('Flight').count()).toBe(1)
})

test('what is added in a calendar over many lists is seen there, also when its list was hidden', async () => {
  const { act, day, event, field, listId, page, url } = await openCalendar('2027-05-12', 'Europe/Berlin', 'month')
  // The list is switched off in this view, yet an entry added here must not vanish from sight.
  const sources = [{ listId, dateElementId: field('dueDate').id, visible: false }]
  const view = { name: 'Hidden', type: viewTypes.USER_CALENDAR, settings: { viewMode: 'month', sources } }
  const { shortId } = await act('CREATE_USER_VIEW', { uuid: createUUID() }, view)

  await page.goto(`${url}/u/${shortId}`)
  await page.getByRole('main').getByRole('button', { name: 'New entry' }).click()
  await page.getByRole('dialog').getByRole('textbox', { name: 'Task' }).fill('Call the baker')
  await page.keyboard.press('Enter')
  await event('Call the baker').waitFor()

  // Whoever draws the next one goes on by keys from there, not from where they were before.
  await event('Call the baker').focus()
  // A drag over empty days, from the 20th to the 21st, draws a new entry and opens its dialog.
  await drag(page, day('2027-05-20'), day('2027-05-21'))
  await page.getByRole('dialog').getByRole('textbox', { name: 'Task' }).fill('Order flour')
  await page.keyboard.press('Enter')
  // Compares the element itself with the focused one, so focus on the earlier entry or on the page
  // as a whole doesn't count.
  const hasFocus = () => event('Order flour').evaluate(element => element === document.activeElement)
  await expect.poll(hasFocus).toBe(true)
})
