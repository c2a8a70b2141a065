import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openContent } from '../../lists/testing-content'
import { calendarSync } from './calendar-sync.service'
import { openGoogle } from './testing'

async function openSynced() {
  const google = await openGoogle()
  const opened = await openContent()
  const { ask, fetchAs, signInSample, field, list, listId, runtime, entriesOf, act } = opened
  /** As the window beside the page does it: there and back, by the cookie. */
  async function authorize(token = signInSample()): Promise<string> {
    const path = 'users/me/oauth/calendars/google?scope=read,write'
    const there = await fetchAs(token, path, { redirect: 'manual' })
    const back = await fetch(there.headers.get('location') ?? '', { redirect: 'manual' })
    const page = await fetch(back.headers.get('location') ?? '', {
      headers: { authorization: `Bearer ${token}`, cookie: there.headers.get('set-cookie')?.split(';')[0] ?? '' },
    })
    return /postMessage\("([^"]*)"/.exec(await page.text())?.[1] ?? ''
  }
  const mapping = {
    titleElementId: field('title').id,
    dateElementId: field('dueDate').id,
    descriptionElementId: field('notes').id,
  }
  const day = (date: string) => toValue(`${field('dueDate').uuid}_date`, date)
  return {
    ...opened,
    google,
    authorize,
    mapping,
    day,
    connect: async (more: object = {}) =>
      ask(
        'POST lists/:listAllId/connections/calendar',
        { provider: 'google', refreshToken: await authorize(), calendarId: 'mara@example.com', ...mapping, ...more },
        list,
      ),
    sync: () => calendarSync(runtime).syncNow(listId),
    /** What the list shows, in short. */
    read: () =>
      Object.values(entriesOf(listId))
        .filter(({ deprecated_at }) => !deprecated_at)
        .map(entry => [entry.displayString, entry[`${field('dueDate').uuid}_date`]].join(' '))
        .sort(),
    change: (entry: ListEntry | undefined, values: object) =>
      act('UPDATE_LIST_ENTRY', { listId, uuid: entry?.uuid as string }, values),
  }
}

test('a change on either side arrives once, and does not come back', async () => {
  const { google, connect, sync, read, change, day, addEntry, entriesOf, listId, act, field } = await openSynced()
  google.put({ id: 'fair', summary: 'Fair', start: { date: '2031-03-03' }, end: { date: '2031-03-06' } })
  google.put({
    id: 'call',
    summary: 'Call',
    start: { dateTime: '2031-03-02T10:30:00+01:00' },
    end: { dateTime: '2031-03-02T11:00:00+01:00' },
  })
  google.put({ id: 'yoga', summary: 'Yoga', start: { date: '2031-03-09' }, end: { date: '2031-03-10' } })
  await addEntry('Bread', { dueDate_date: '2031-03-04' })
  await addEntry('Some day')
  await connect()
  await sync()
  const all = ['Bread 2031-03-04', 'Call 2031-03-02T09:30:00.000Z', 'Fair 2031-03-03', 'Some day ', 'Yoga 2031-03-09']
  expect(read()).toEqual(all)
  expect(google.read()).toContain('Bread 2031-03-04 2031-03-05')
  const quiet = async () => {
    const before = google.state.asked.length
    const entries = JSON.stringify(entriesOf(listId))
    await sync()
    await sync()
    expect([google.state.asked.length - before, JSON.stringify(entriesOf(listId)) === entries]).toEqual([0, true])
  }
  await quiet()

  // Here, there, and both at once: of one thing the later change wins, of two each keeps its own.
  const { Bread, Fair, Call } = entriesOf(listId)
  await change(Bread, day('2031-03-05'))
  google.put({ id: 'fair', summary: 'Fair in Bern' })
  await sync()
  expect([read().includes('Fair in Bern 2031-03-03'), google.read().includes('Bread 2031-03-05 2031-03-06')]).toEqual([
    true,
    true,
  ])
  await quiet()
  google.put({ id: 'fair', summary: 'Old name' }, '2020-01-01T00:00:00.000Z')
  google.put(
    { id: 'call', start: { dateTime: '2031-03-02T12:00:00Z' }, end: { dateTime: '2031-03-02T12:30:00Z' } },
    '2020-01-01T00:00:00.000Z',
  )
  await change(Fair, toValue(`${field('title').uuid}_text`, 'New name'))
  await change(Call, toValue(`${field('title').uuid}_text`, 'Call Lena'))
  await sync()
  expect(read()).toEqual(expect.arrayContaining(['New name 2031-03-03', 'Call Lena 2031-03-02T12:00:00.000Z']))
  expect(google.read()).toEqual(
    expect.arrayContaining(['New name 2031-03-03 2031-03-06', 'Call Lena 2031-03-02T12:00:00Z 2031-03-02T12:30:00Z']),
  )
  await quiet()

  google.put({ id: 'yoga', status: 'cancelled' })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: Bread?.uuid as string }, {})
  await sync()
  expect([read(), google.read()].map(each => each.filter(name => /Yoga|Bread/.test(name)))).toEqual([[], []])
  await act('RESTORE_LIST_ENTRY', { listId, uuid: Bread?.uuid as string }, {})
  await sync()
  expect(google.read()).toContain('Bread 2031-03-05 2031-03-06')
  await quiet()
})

test('a lost permission, a calendar that is gone, and disconnecting take nothing away, and connecting again doubles nothing', async () => {
  const { google, connect, sync, read, addEntry, ask, list, runtime } = await openSynced()
  google.put({ id: 'fair', summary: 'Fair', start: { date: '2031-03-03' }, end: { date: '2031-03-04' } })
  await addEntry('Bread', { dueDate_date: '2031-03-04' })
  await connect()
  await sync()
  const here = read()
  const there = google.read()
  expect([here.length, there.length]).toEqual([2, 2])
  const problem = async () =>
    ((await ask('GET lists/:listAllId', list)).settings?.calendarSync as { problem?: string } | undefined)?.problem

  google.state.isTokenLost = true
  await sync()
  expect(await problem()).toBe('token')
  google.state.isTokenLost = false
  const held = google.calendars.get('mara@example.com')
  google.calendars.delete('mara@example.com')
  await sync()
  expect(await problem()).toBe('calendar')
  if (held) google.calendars.set('mara@example.com', held)
  await sync()
  expect([await problem(), read(), google.read()]).toEqual([null, here, there])

  await ask('DELETE lists/:listAllId/connections/calendar', list)
  await sync()
  expect((await ask('GET lists/:listAllId', list)).settings).not.toHaveProperty('calendarSync')
  await connect()
  await sync()
  expect([read(), google.read()]).toEqual([here, there])
  await ask('DELETE lists/:listAllId', list)
  await sync()
  expect(google.read()).toEqual(there)
  expect(runtime.database.prepare('SELECT count(*) AS count FROM calendarSyncs').get()).toEqual({ count: 1 })
})

test('junk from a calendar stops nothing, and formats and long texts outlast what it says', async () => {
  const { google, connect, sync, read, addEntry, change, entriesOf, listId, field, ask, list } = await openSynced()
  const events = google.calendars.get('mara@example.com') as Map<string, unknown>
  const date = '2031-03-03'
  const junk = [
    { start: { date } },
    { id: 5, start: { date } },
    { id: 'numbers', summary: 5, description: {}, start: { date: 7 }, end: 'soon' },
    { id: 'far', summary: 'Far', start: { dateTime: '+275760-09-13T00:00:00Z' } },
    { id: 'long', summary: 'x'.repeat(3_000_000), start: { date } },
  ]
  for (const [place, event] of junk.entries()) events.set(`junk-${place}`, { ...event, version: 1 })
  google.put({ id: 'fair', summary: 'Fair', start: { date }, end: { date: '2031-03-04' } })
  await addEntry('Bread', { dueDate_date: date })
  const { Bread } = entriesOf(listId)
  const notes = `${field('notes').uuid}_text`
  const readNotes = () => entriesOf(listId).Bread?.[notes as `${string}_text`]
  const formatted = '<p><strong>Two</strong> loaves</p>'
  await change(Bread, toValue(notes as `${string}_text`, formatted))
  await connect()
  await sync()
  expect(read()).toEqual(expect.arrayContaining([`Bread ${date}`, `Fair ${date}`]))

  await ask('DELETE lists/:listAllId/connections/calendar', list)
  await connect()
  await sync()
  expect(readNotes()).toBe(formatted)
  const long = `<p>${'loaf '.repeat(2000)}</p>`
  await change(Bread, toValue(notes as `${string}_text`, long))
  await sync()
  const id = `tavrik${Bread?.uuid.replaceAll('-', '')}`
  expect(events.get(id)).toMatchObject({ summary: 'Bread' })
  google.put({ id, description: 'Short' })
  await sync()
  expect(readNotes()).toBe(long)
})

test('only the server says what a list is in step with, and a permission is good for its user alone', async () => {
  const { google, authorize, connect, mapping, share, ask, list, workspaceId, entriesOf, runtime } = await openSynced()
  google.put({ id: 'fair', summary: 'Fair', start: { date: '2031-03-03' }, end: { date: '2031-03-04' } })
  const refreshToken = await authorize()
  expect(await ask('GET connections/:provider/calendars', { provider: 'google', refreshToken })).toMatchObject({
    profile: { name: 'mara@example.com' },
    calendars: [{ id: 'mara@example.com' }],
  })
  const jonas = await share('jonas', 'listAdmin')
  const wanted = { provider: 'google', refreshToken, calendarId: 'mara@example.com', ...mapping }
  expect(await jonas.ask('POST lists/:listAllId/connections/calendar', wanted, list)).toMatchObject({ error: {} })
  const amira = await share('amira', 'listUser')
  expect(
    (
      await amira.ask(
        'POST lists/:listAllId/connections/calendar',
        { ...wanted, refreshToken: await authorize(amira.token) },
        list,
      )
    ).error?.code,
  ).toBe('A5')
  await ask('PUT lists/:listAllId', { settings: { calendarSync: { provider: 'google' }, colour: 'red' } }, list)
  expect((await ask('GET lists/:listAllId', list)).settings).toEqual({ colour: 'red' })

  const listPrototype = { name: 'Dates', uuid: createUUID() }
  const make = () =>
    ask(
      'POST workspaces/:workspaceAllId/connections/calendar',
      { provider: 'google', refreshToken, calendarId: 'mara@example.com', listPrototype },
      { workspaceAllId: workspaceId },
    )
  const made = await make()
  // Whoever did not hear of it asks again.
  expect((await make()).id).toBe(made.id)
  expect(made).toMatchObject({ name: 'Dates', settings: { calendarSync: { calendarName: 'mara@example.com' } } })
  expect(JSON.stringify(made)).not.toContain('refresh-me')
  await calendarSync(runtime).syncNow(made.id)
  expect(Object.keys(entriesOf(made.id))).toEqual(['Fair'])
  expect((await connect()).error?.description).toContain('another list')
  expect(await connect({ calendarId: null, calendarName: 'Tasks' })).toMatchObject({
    settings: { colour: 'red', calendarSync: { calendarName: 'Tasks' } },
  })
})
