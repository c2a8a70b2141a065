/*
 * Checks the grouped bar and pie charts in a test page with two lists of tasks in one folder. Each
 * test sets up fields and entries, shows a chart with stored settings, and reads names, colours or
 * pressed states from the page. As groups arrive some time after showing, the first look at them
 * is polled; what is compared after that relies on the wait.
 */
import { expect, test } from 'vitest'
import type { UserView } from '#contract/views'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { UserGroupedBarChartView } from './bar-chart-view'
import { UserGroupedPieChartView } from './pie-chart-view'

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
/**
 * The cast allows a view with no more than the fields set here.
 */
const aChart = (type: number, settings: object) =>
  ({ id: 1, uuid: 'chart', shortId: 'chart', name: 'Who does what', sortOrder: 1, type, settings }) as UserView

test('a person has one colour in all bars, and that of the legend', async () => {
  // Gives each list fields of its own: a field with id 3 becomes 32 in list 2, and `people`
  // becomes `people2`. The shared role is what lets one axis cover the persons of both lists.
  const fieldsOf = (listId: number) =>
    [...taskFields.filter(({ uuid }) => uuid !== 'people'), aField('Persons', 'people')].map(field => ({
      ...field,
      listId,
      id: field.id * 10 + listId,
      uuid: `${field.uuid}${listId}`,
      ...(field.uuid === 'people' && { resourceRole: 'assignments' as const }),
    }))
  // The names of the values have to match the uuids made above, such as `people2_persons`.
  const task = (listId: number, title: string, person: number) =>
    anEntry(title, { listId, [`stage${listId}_categories`]: [1], [`people${listId}_persons`]: [person] } as object)
  // The two persons come in opposite order in the two lists. Colours given out by the order within
  // each bar would therefore differ between the bars.
  const { show } = await openTestPage({
    workspaces,
    lists: [1, 2].map(id => aList({ id, name: `List ${id}` })),
    elements: [1, 2].flatMap(fieldsOf),
    entries: [task(1, 'Logo', 1), task(1, 'Poster', 7), task(2, 'Flyer', 7), task(2, 'Card', 1)],
  })
  const initialView = aChart(viewTypes.USER_GROUPED_BAR_CHART, {
    groupByElementKeys: ['listId'],
    colorByElementKey: 'role:assignments',
  })
  const place = show(<UserGroupedBarChartView initialView={initialView} />)
  // Joins a name with its background colour. In the legend the colour sits on an inner `i`, in a
  // bar on the segment itself.
  const read = (selector: string, nameOf: (element: Element) => string | undefined) =>
    [...place.querySelectorAll<HTMLElement>(selector)].map(
      element => `${nameOf(element)} ${(element.querySelector('i') ?? element).style.background}`,
    )
  // The label holds the name and then the amounts, so the part before the first comma is the name.
  const segments = () => read('.tavrik-grouped__segment', ({ ariaLabel }) => ariaLabel?.split(',')[0])
  // Two lists with two persons each make four segments. The legend is read after this wait, when
  // the tree has been drawn.
  await expect.poll(segments).toHaveLength(4)
  const legend = read('.tavrik-widget-chart__legend li', ({ textContent }) => textContent ?? '')
  expect(legend).toHaveLength(2)
  // Each bar has to repeat the whole legend, with the same colours in the same order.
  expect(segments()).toEqual([...legend, ...legend])
})

test('tasks of a list that knows no people stand among those that nobody has', async () => {
  // The field exists in list 1 alone, so list 2 has nothing to group its task by.
  const people = { id: 90, listId: 1, resourceRole: 'assignments' } as const
  const { show } = await openTestPage({
    workspaces,
    lists: [1, 2].map(id => aList({ id, name: `List ${id}` })),
    elements: [
      aField('Persons', 'people', people),
      ...[1, 2].map(id => aField('Textfield', `title${id}`, { id, listId: id })),
    ],
    entries: [
      anEntry('Logo', { listId: 1, people_persons: [1] } as object),
      anEntry('Flyer', { listId: 1 }),
      anEntry('Card', { listId: 2 }),
    ],
  })
  const initialView = aChart(viewTypes.USER_GROUPED_BAR_CHART, {
    groupByElementKeys: ['role:assignments'],
    colorByElementKey: 'listId',
  })
  const place = show(<UserGroupedBarChartView initialView={initialView} />)
  const read = () => [...place.querySelectorAll('.tavrik-grouped__row')].map(({ textContent }) => textContent)
  // Nobody has two tasks: Flyer, whose field is empty, and Card, whose list lacks the field. The
  // larger group stands first.
  await expect.poll(read).toEqual(['Nobody2 tasks · 0h', 'Mara Lindqvist1 task · 0h'])
})

test('a group of the pie chart that was pressed stays chosen while its entries open beside it', async () => {
  // Logo goes to list 1, Flyer and Card to list 2, which makes List 2 a group of two.
  const { server, show } = await openTestPage({
    workspaces,
    lists: [1, 2].map(id => aList({ id, name: `List ${id}` })),
    elements: [1, 2].flatMap(listId =>
      taskFields.map(field => ({ ...field, listId, id: field.id * 10 + listId, uuid: `${field.uuid}${listId}` })),
    ),
    entries: ['Logo', 'Flyer', 'Card'].map((title, index) => anEntry(title, { listId: index ? 2 : 1 })),
  })
  const initialView = aChart(viewTypes.USER_GROUPED_PIE_CHART, { groupByElementKeys: ['listId', 'role:stage'] })
  const place = show(<UserGroupedPieChartView initialView={initialView} />)
  // The query gives null until the slice is drawn, which the cast hides; the poll below has to
  // come before the click.
  const slice = () => place.querySelector('.tavrik-sunburst [aria-label^="List 2"]') as Element
  await expect.poll(slice).not.toBeNull()
  // Nothing lies in the middle of a ring's slice.
  slice().dispatchEvent(new MouseEvent('click', { bubbles: true }))
  // Waits for the entries to open, so that the change below meets a chart with a chosen group.
  await expect.poll(() => document.body.textContent).toContain('EntriesList 2')
  // A new version of the lists arrives, with the same groups.
  await server.change(step => {
    const workspaces = step.get('WORKSPACES_WITH_LISTS', {}) ?? []
    step.set(
      'WORKSPACES_WITH_LISTS',
      {},
      workspaces.map(each => ({ ...each, name: 'Works' })),
    )
  })
  const pressed = () => [...place.querySelectorAll('[aria-pressed=true]')].map(({ textContent }) => textContent)
  // "List 22" is the name List 2 followed by its count of 2.
  await expect.poll(pressed).toEqual(['List 22'])
  expect(place.querySelectorAll('.tavrik-sunburst__levels ul')).toHaveLength(2)
})
