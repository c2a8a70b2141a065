import { keyBy } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { UserView } from '#contract/views'
import { dayAt, writeDay } from '#shared/dates/zones'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { type UserViewType, viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { openPersonalView } from '../frame/open-view'
import { makeViewTools } from '../frame/view-frame'
import { UserWorkloadView } from '../workload/workload-view'
import { AgendaView } from './agenda-view'
import { AllView } from './all-view'
import { AssignmentsView } from './assignments-view'
import { DoneView } from './done-view'
import { TodayView } from './today-view'

/** Where the user of these tests lives: for an hour or two each night it is another day there. */
const today = dayAt(Date.parse(`${Temporal.Now.plainDateISO('Europe/Berlin')}`))
const day = (away: number) => writeDay(today + away)

/** Each list has its own fields. The last one knows neither days nor people. */
const fieldsOf = (listId: number) =>
  taskFields
    .filter(({ uuid }) => listId < 3 || !['due', 'people'].includes(uuid))
    .map(field => {
      const roles: Record<string, string> = { due: 'dueDate', people: 'assignments' }
      const uuid = `${field.uuid}${listId}`
      return {
        ...field,
        id: field.id * 10 + listId,
        uuid,
        listId,
        resourceRole: field.resourceRole ?? roles[field.uuid],
      }
    })
const task = (listId: number, title: string, due: number | null, stage = 1) =>
  anEntry(title, {
    listId,
    displayString: title,
    [`title${listId}_text`]: title,
    [`stage${listId}_categories`]: [stage],
    ...(due !== null && { [`due${listId}_date`]: day(due) }),
  } as object)

async function openViews(rules: readonly RecurrenceRule[] = []) {
  const lists = [1, 2, 3].map(id => aList({ id, name: `List ${id}` }))
  const { USER_AGENDA, USER_DONE, USER_ALL, USER_ASSIGNMENTS, USER_RESOURCE_PLANNING, USER_TODAY } = viewTypes
  const views = [USER_AGENDA, USER_DONE, USER_ALL, USER_ASSIGNMENTS, USER_RESOURCE_PLANNING, USER_TODAY].map(
    (type, index): UserView => ({
      id: index + 1,
      uuid: `view-${type}`,
      shortId: `v${type}`,
      name: `View ${type}`,
      sortOrder: index,
      settings: {},
      type: type as UserViewType,
    }),
  )
  const workspaces = [
    {
      id: 1,
      uuid: 'work',
      name: 'Work',
      resourceType: 'folder',
      organizationId: 1,
      parentWorkspaceId: null,
      visibility: 0,
    },
  ]
  const page = await openTestPage({
    workspaces,
    lists,
    elements: [...[1, 2, 3].flatMap(fieldsOf), aField('Date', 'another', { listId: 2 })],
    entries: [
      ...[task(1, 'Late', -3), task(2, 'Now', 0), task(1, 'Next', 1), task(2, 'Far', 9)],
      ...[task(1, 'Ready', 0, 3), task(3, 'Undated', null)],
    ],
    more(step) {
      step.set('USER_VIEWS', {}, keyBy(views, ({ uuid }) => uuid) as never)
      for (const rule of rules) step.set('RECURRENCE_RULES', { listId: rule.listId }, { [rule.id]: rule } as never)
    },
  })
  const findView = (type: number) => views.find(view => view.type === type) as UserView
  return { ...page, findView }
}
/** The scroller keeps rows that it does not need out of sight. */
const read = (shown: Element) =>
  [...shown.querySelectorAll('.tavrik-entry-rows__heading, .tavrik-badge__title')].flatMap(element =>
    element.checkVisibility({ visibilityProperty: true }) ? element.textContent : [],
  )

test('the agenda names what is late, then the days, and arrows lead through them; a ticked task goes on to what is done', async () => {
  const { show, findView } = await openViews()
  const agenda = show(<AgendaView initialView={findView(viewTypes.USER_AGENDA)} />)
  await expect.poll(() => read(agenda)).toHaveLength(6)
  expect(read(agenda)).toMatchObject(
    ['Overdue1', 'Late', /^Today/, 'Now', /^Tomorrow/, 'Next'].map(each =>
      typeof each === 'string' ? each : expect.stringMatching(each),
    ),
  )
  agenda.querySelector<HTMLElement>('[list-entry-uuid=Late]')?.focus()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(document.activeElement?.getAttribute('list-entry-uuid')).toBe('Next')
  const done = show(<DoneView initialView={findView(viewTypes.USER_DONE)} />)
  await expect.poll(() => read(done)).toEqual(['Ready'])
  await userEvent.click(agenda.querySelector('.ui-check') as Element)
  await expect.poll(() => read(agenda)).not.toContain('Late')
  await expect.poll(() => read(done)).toEqual(['Late', 'Ready'])
})

test('today begins with what is late, and says until when: a day that has passed, or a time; the agenda has its order', async () => {
  const { show, findView, store } = await openViews()
  const change = (listId: number, uuid: string, values: object) =>
    store.dispatch(store.entry({ listId, uuid }).update(values as never))
  // Began before the late one was due, and goes on.
  await change(1, 'Next', { due1_date: day(-9), due1_endDate: day(2) })
  await change(2, 'Now', { due2_date: `${day(0)}T22:30:00+01:00`, due2_hasTime: true })
  const shown = show(<TodayView initialView={findView(viewTypes.USER_TODAY)} />)
  await expect.poll(() => read(shown)).toEqual(['Late', 'Now', 'Next', 'Undated'])
  const dates = [...shown.querySelectorAll('.tavrik-badge__date')].map(({ textContent }) => textContent)
  expect(dates).toEqual([expect.stringMatching(/\w/), expect.stringMatching(/^\d+:30.PM$/), '', ''])
  const agenda = show(<AgendaView initialView={findView(viewTypes.USER_AGENDA)} />)
  await expect.poll(() => read(agenda)).toEqual(['Overdue1', 'Late', expect.stringMatching(/^Today/), 'Now', 'Next'])

  // Whoever has nothing to do there has set no filter that hides it.
  await change(3, 'Undated', { stage3_categories: [3] })
  const mine = { ...findView(viewTypes.USER_TODAY), uuid: 'mine', settings: { filterByUserId: 99 } }
  const own = show(<TodayView initialView={mine} />)
  await expect.poll(() => own.querySelector('.ui-empty__title')?.textContent).toBe('Nothing is due today')
})

test('what repeats stands on its days in agenda and workload before it is an entry, and is no more than the filter lets through', async () => {
  const weekly = (id: number, listId: number, title: string, stage: number): RecurrenceRule => ({
    ...{ id, listId, elementId: fieldsOf(listId).find(({ uuid }) => uuid === `due${listId}`)?.id as number },
    ...{ type: 'auto', frequency: 'weekly', interval: 1, timezone: 'Europe/Berlin' },
    dateTimeStart: `${day(-5)}T12:00:00.000Z`,
    template: {
      [`title${listId}_text`]: title,
      [`stage${listId}_categories`]: [stage],
      [`due${listId}_date`]: day(-5),
      [`due${listId}_hasTime`]: false,
    } as object,
  })
  const { show, findView } = await openViews([weekly(1, 1, 'Clean hall', 1), weekly(2, 2, 'Count stock', 3)])
  const agenda = show(<AgendaView initialView={findView(viewTypes.USER_AGENDA)} />)
  await expect.poll(() => read(agenda)).toContain('Clean hall')
  expect(read(agenda)).not.toContain('Count stock')
  expect(agenda.querySelectorAll('.tavrik-badge-virtual-occurrence')).toHaveLength(1)
  const view = findView(viewTypes.USER_RESOURCE_PLANNING)
  const settings = { excludeSaturdays: false, excludeSundays: false }
  const workload = show(<UserWorkloadView initialView={{ ...view, settings }} />)
  // Of what nobody is assigned to: today, tomorrow, and both series on the day after.
  const busyDays = () =>
    [
      ...(workload
        .querySelector('.tavrik-workload__row:nth-last-child(2)')
        ?.querySelectorAll('.tavrik-workload__cell') ?? []),
    ]
      .slice(0, 3)
      .map(cell => cell.querySelector('.tavrik-workload__bar') !== null)
  await expect.poll(busyDays).toEqual([true, true, true])
})

test('everything stands under its list, or under what the lists have in common', async () => {
  const { show, findView, store } = await openViews()
  const all = show(<AllView initialView={findView(viewTypes.USER_ALL)} />)
  await expect.poll(() => read(all)).toHaveLength(9)
  const view = findView(viewTypes.USER_ALL)
  await store.dispatch(store.userView({ uuid: view.uuid }).update({ settings: { groupByElementKey: 'role:stage' } }))
  await expect.poll(() => read(all)[0]).toBe('To do5')
  expect(read(all).slice(-2)).toEqual(['Done1', 'Ready'])
})

test('arrow keys lead through the tasks of one list, and Enter opens the selected one', async () => {
  const { show, findView, application } = await openViews()
  const urls = application.get('TavrikUrlService')
  const goTo = vi.spyOn(urls, 'goToEntryState').mockResolvedValue(undefined)
  const view = findView(viewTypes.USER_ALL)
  const settings = { sourceFilter: { mode: 'allowList', listIds: [2], workspaceIds: [], organizationIds: [] } }
  const tasks = show(<AllView initialView={{ ...view, settings } as UserView} />)
  await expect.poll(() => read(tasks)).toEqual(['Work / List 22', 'Now', 'Far'])
  const selected = () => [...tasks.querySelectorAll('.tavrik-badge-selected')].map(card => card.textContent)
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(selected).toEqual([expect.stringContaining('Now')])
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(() => document.activeElement?.getAttribute('list-entry-uuid')).toBe('Far')
  await userEvent.keyboard('{Enter}')
  expect(goTo).toHaveBeenCalledWith(expect.objectContaining({ entryAllId: 'Far' }))
})

test('assignments leave out lists without people, and take new tasks for whoever is shown', async () => {
  const { show, findView } = await openViews()
  const mine = show(<AssignmentsView initialView={findView(viewTypes.USER_ASSIGNMENTS)} />)
  await expect.poll(() => mine.querySelector('textarea')).not.toBeNull()
  await userEvent.click(mine.querySelector('textarea') as Element)
  await userEvent.keyboard('Call the printer{Enter}')
  await expect.poll(() => read(mine)).toEqual(['Call the printer'])
})

test('a task made without a connection gets its tag once it has a number, also after the page was loaded anew', async () => {
  const { application, server } = await openViews()
  const mark = { listId: 1, uuid: 'Late', tagId: 5 }
  const ofRefused = { ...mark, uuid: 'Refused' }
  server.answer('GET lists/:listAllId/entries/:entryAllId', () => {
    throw new TavrikError('NOT_FOUND')
  })
  localStorage.setItem('tavrik-entry-marks-1', JSON.stringify({ value: [ofRefused, mark] }))
  application.get('EntryMarksService')
  const assigned = () => server.actions.find(({ action }) => action === 'ASSIGN_USER_TAG')?.payload
  await expect.poll(assigned).toMatchObject({ tagId: 5 })
  await expect.poll(() => JSON.parse(localStorage.getItem('tavrik-entry-marks-1') ?? '')).toEqual({ value: [] })
})

test.each(['All lists', 'Filter'])('the menu that phones have instead of buttons opens “%s”', async title => {
  const { scope, findView } = await openViews()
  const frame = openPersonalView(scope, findView(viewTypes.USER_ALL))
  const items = makeViewTools(scope, frame, {}).getItems()
  const item = items.find(each => each && each !== 'line' && each.title === title)
  if (item && item !== 'line') item.onPress?.()
  await expect.poll(() => document.querySelector('[role=dialog]')).not.toBeNull()
})
