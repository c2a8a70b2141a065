import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { EntryValues } from '#contract/entries'
import { dayAt, dayLength, writeDay } from '#shared/dates/zones'
import { writeSegment } from '#shared/entries/subentry-paths'
import { aField, anEntry } from '#shared/entries/testing'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { viewTypes } from '#shared/views/view-types'
import { hand, middleOf, sendToBrowser } from '../../core/pointer/testing'
import { painted } from '../../core/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { GanttView } from './gantt-view'

const listId = 1
const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Date', 'due'),
  aField('Subentries', 'sub'),
  aField('Dependencies', 'dep'),
  aField('Persons', 'people'),
  aField('Number', 'price'),
  aField('Number', 'hours'),
]
/** Where the user of these tests lives. */
const today = dayAt(Date.parse(`${Temporal.Now.plainDateISO('Europe/Berlin')}`))
/** A Thursday that is in sight when the timeline opens with this week. */
const thursday = today + ((((4 - new Date(today * dayLength).getUTCDay()) % 7) + 7) % 7)
/** In pixels, of a day in weeks. */
const day = 20

interface Row {
  from?: number
  days?: number
  parent?: string
  values?: object
}

async function open(rows: Record<string, Row>, settings = {}, rules: readonly RecurrenceRule[] = []) {
  await page.viewport(1400, 700)
  const names = Object.keys(rows)
  const childrenOf = (name: string | undefined) => names.filter(each => rows[each]?.parent === name)
  const pathOf = (name: string): string => {
    const parent = rows[name]?.parent
    const segment = writeSegment(childrenOf(parent).indexOf(name) + 1)
    return parent ? `${pathOf(parent)}.${segment}` : segment
  }
  const entries = names.map(name => {
    const { from = 0, days = 1, parent, values } = rows[name] as Row
    return anEntry(name, {
      displayString: name,
      title_text: name,
      due_hasTime: false,
      due_date: writeDay(thursday + from),
      ...(days > 1 && { due_endDate: writeDay(thursday + from + days - 1) }),
      sub_connected: true,
      sub_path: pathOf(name),
      sub_parents: parent ? [parent] : [],
      sub_references: childrenOf(name),
      dep_references: [],
      ...values,
    } as EntryValues)
  })
  const opened = await openTestPage({
    elements,
    entries,
    views: [{ id: 1, uuid: 'plan', listId, name: 'Plan', isPublic: true, type: viewTypes.GANTT, settings }],
    more: step => step.set('RECURRENCE_RULES', { listId }, Object.fromEntries(rules.map(rule => [rule.id, rule]))),
  })
  const { application, store, show } = opened
  const view = new (application.get('ViewModel'))(await store.listViews({ listId }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', width: '1400px', height: '700px' }}>
      <GanttView context={context} />
    </div>,
  )
  const bar = (name: string) =>
    place.querySelector<HTMLElement>(`.tavrik-gantt-view__bar[data-gantt-entry="${name}"]`) as HTMLElement
  const planned = entries.findLast(entry => (entry as EntryValues).sub_connected)
  if (planned) {
    await expect.poll(() => bar(planned.uuid)).not.toBeNull()
    // It opens with today at the start of what is in sight.
    await expect.poll(() => place.querySelector('.tavrik-gantt-view__day.is-today')).not.toBeNull()
  }
  const drag = async (target: HTMLElement, pixels: number, drop = true) => {
    const mouse = hand('mouse')
    const { x, y } = middleOf(target)
    await mouse.down(target)
    await mouse.move({ x: x + pixels / 2, y })
    await mouse.move({ x: x + pixels, y })
    if (drop) await mouse.up()
    return mouse
  }
  /** From Thursday on. */
  const stored = async (...uuids: string[]) =>
    Promise.all(
      uuids.map(async uuid => {
        const { due_date, due_endDate } = (await store.entry({ listId, uuid }).load()) as EntryValues
        return [due_date, due_endDate].map(date => (date ? dayAt(Date.parse(date as string)) - thursday : undefined))
      }),
    )
  return { ...opened, view, context, place, bar, drag, stored }
}

test('what repeats shows its next dates in its own row, until an entry stands for them', async () => {
  const first = { due_date: writeDay(thursday), due_hasTime: false, hours_number: 4 }
  const rule: RecurrenceRule = {
    ...{ id: 7, listId, elementId: elements[1]?.id as number, type: 'auto', frequency: 'daily', interval: 2, count: 4 },
    ...{ timezone: 'Europe/Berlin', dateTimeStart: `${writeDay(thursday)}T12:00:00.000Z`, template: first as object },
  }
  const occurrence = (sequence: number) => ({ occurrence: { ruleId: 7, sequence, date: rule.dateTimeStart } })
  const { place, bar } = await open(
    { Bins: { values: occurrence(0) }, 'Bins again': { from: 2, values: occurrence(1) }, Street: {} },
    { showResourcePlanning: true },
    [rule],
  )
  const planned = () => [...place.querySelectorAll<HTMLElement>('.tavrik-gantt-view__planned')]
  await expect.poll(() => planned().length).toBe(2)
  const left = (element: HTMLElement) => Math.round(element.getBoundingClientRect().left)
  expect(planned().map(each => (left(each) - left(bar('Bins again'))) / day)).toEqual([2, 4])
  expect(planned().map(each => each.offsetTop)).toEqual([bar('Bins again').offsetTop, bar('Bins again').offsetTop])
  const hours = () => [...place.querySelectorAll('.tavrik-workload__line')].map(cell => cell.textContent)
  await expect.poll(hours).toEqual(['3 tasks', '2 tasks8h'])
})

test('selected bars move together, with all below them, and one undo takes them back', async () => {
  const { drag, bar, context, stored, store } = await open({
    House: { days: 3 },
    Roof: { parent: 'House', from: 1, days: 2 },
    Garden: { from: 2 },
    Street: {},
  })
  context.selection.select(['House', 'Garden'])
  const all = ['House', 'Roof', 'Garden', 'Street']
  const before = await stored(...all)
  await drag(bar('Garden'), 2 * day)
  await expect
    .poll(() => stored(...all))
    .toEqual([
      [2, 4],
      [3, 4],
      [4, undefined],
      [0, undefined],
    ])
  await store.undo()
  await expect.poll(() => stored(...all)).toEqual(before)
})

test('an end is pulled by whole days, never past the other, and a press that trembles changes nothing', async () => {
  const { drag, bar, stored, store } = await open({ Roof: { days: 3 } })
  const grip = (edge: string) => bar('Roof').querySelector(`[data-gantt-pull="${edge}"]`) as HTMLElement
  await drag(grip('endDate'), 2 * day - 6)
  await expect.poll(() => stored('Roof')).toEqual([[0, 4]])
  await drag(grip('startDate'), 9 * day)
  await expect.poll(() => stored('Roof')).toEqual([[4, undefined]])
  await drag(bar('Roof'), 3)
  await store.isQueueEmpty()
  expect(await stored('Roof')).toEqual([[4, undefined]])
})

test('an entry is dragged below another by its title, and not by the days beside it', async () => {
  const { store, place, drag } = await open({ House: {}, Roof: {} })
  const row = [...place.querySelectorAll<HTMLElement>('.tavrik-table-view-body-row')].find(each =>
    each.textContent?.includes('Roof'),
  ) as HTMLElement
  const parents = async () => ((await store.entry({ listId, uuid: 'Roof' }).load()) as EntryValues).sub_parents
  await drag(row, 80)
  await store.isQueueEmpty()
  expect(await parents()).toEqual([])
  await drag(row.querySelector('[data-column]') as HTMLElement, 80)
  await expect.poll(parents).toEqual(['House'])
})

test('what is dragged stays below the pointer while the timeline gets further years on the way', async () => {
  const { drag, bar, place, stored } = await open({ Roof: {} })
  const grid = place.querySelector('.tavrik-table-view__grid') as HTMLElement
  const mouse = await drag(bar('Roof'), day, false)
  const x = bar('Roof').getBoundingClientRect().x
  for (let screen = 0; screen < 30; screen++) {
    grid.scrollLeft += 900
    await painted()
    await painted()
    expect(Math.abs(bar('Roof').getBoundingClientRect().x - x)).toBeLessThan(2)
  }
  await mouse.up()
  await expect.poll(async () => (await stored('Roof'))[0]?.[0]).toBeGreaterThan(1000)
  // It lands on the day that it was shown on.
  await expect.poll(() => Math.abs(bar('Roof').getBoundingClientRect().x - x)).toBeLessThan(day)
})

test('a bar close to the edge goes as far as it is moved', async () => {
  const { drag, bar, place, stored } = await open({ Roof: {} })
  const grid = place.querySelector('.tavrik-table-view__grid') as HTMLElement
  grid.scrollLeft -= grid.getBoundingClientRect().right - 55 - middleOf(bar('Roof')).x
  await painted()
  const mouse = await drag(bar('Roof'), day, false)
  for (let frame = 0; frame < 10; frame++) await painted()
  await mouse.up()
  await expect.poll(() => stored('Roof')).toEqual([[1, undefined]])
})

test('the keyboard comes to the plan without moving it, and brings the bar into sight whose dates it changes', async () => {
  const { place, bar, stored } = await open({ Roof: { from: 400, days: 3 } })
  const grid = place.querySelector('.tavrik-table-view__grid') as HTMLElement
  const start = grid.scrollLeft
  expect(start).toBeGreaterThan(500)
  place.querySelector<HTMLElement>('.tavrik-cell-editor input')?.focus()
  expect(grid.scrollLeft).toBe(start)
  await userEvent.keyboard('{ArrowDown}{Alt>}{ArrowRight}{Shift>}{ArrowRight}{/Shift}{/Alt}')
  await expect.poll(() => stored('Roof')).toEqual([[401, 404]])
  await expect.poll(() => bar('Roof').getBoundingClientRect().right).toBeLessThan(1400)
  expect(bar('Roof').getBoundingClientRect().left).toBeGreaterThan(0)
})

test('a task counts on its working days, also where somebody is dragging it to', async () => {
  const settings = { showResourcePlanning: true, unit: 'day' }
  // The list itself names nobody.
  const tomasz = { people_persons: [7], people_persons_sort: [{ id: 7, fullname: 'Tomasz' }] }
  const { drag, bar, place } = await open({ Roof: { days: 5, values: { hours_number: 12, ...tomasz } } }, settings)
  const hours = () => [...place.querySelectorAll('.tavrik-workload__line')].map(cell => cell.textContent)
  await expect.poll(hours).toEqual(['4h', '4h', '4h'])
  // From Monday to Friday.
  await drag(bar('Roof'), 4 * 58, false)
  await expect.poll(hours).toEqual(Array(5).fill('2.4h'))
  await userEvent.keyboard('{Escape}')
  await expect.poll(hours).toEqual(['4h', '4h', '4h'])
})

test('the days stay above a plan whose workload is hidden, as it is on phones while somebody types', async () => {
  const { place } = await open({ Roof: {} }, { showResourcePlanning: true })
  const header = place.querySelector('.tavrik-gantt-view__header') as HTMLElement
  await expect.poll(() => place.querySelector('.tavrik-workload')?.clientWidth).toBeGreaterThan(0)
  const width = header.clientWidth
  for (const display of ['none', '']) {
    const workload = place.querySelector('.tavrik-workload') as HTMLElement
    workload.style.display = display
    await painted()
    expect(header.clientWidth).toBe(width)
  }
})

test('an open plan keeps its scale when somebody else chooses another for it', async () => {
  const { bar, view } = await open({ Roof: { days: 5 } })
  const { width } = bar('Roof').getBoundingClientRect()
  view.extendSettings({ unit: 'month' })
  await painted()
  expect(bar('Roof').getBoundingClientRect().width).toBe(width)
})

test('a plan without entries begins beside those that could be part of it', async () => {
  await open({ Logo: { values: { sub_connected: false } } })
  await expect.element(page.getByRole('button', { name: 'Add to the plan' })).toBeVisible()
})

test('an imported list, or what was looked for, comes into its plan at once, without what has no date, and goes out by one undo', async () => {
  const outside = { sub_connected: false }
  const { place, store } = await open({
    Logo: { values: outside },
    Motto: { values: { ...outside, due_date: null, due_endDate: null } },
    Photo: { days: 3, values: outside },
    Sign: { values: outside },
  })
  const bars = () => place.querySelectorAll('.tavrik-gantt-view__bar').length
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search' }), 'o')
  await userEvent.click(page.getByRole('button', { name: 'Add all that have dates 2' }))
  await expect.poll(bars).toBe(2)
  await expect.element(page.getByRole('complementary', { name: 'Not in the plan' })).toHaveTextContent('Motto')
  await store.undo()
  await expect.poll(bars).toBe(0)
})

test('what has no room above a narrow plan stands in its menu, and comes back', async () => {
  const { place } = await open({ House: {} })
  const bar = place.querySelector<HTMLElement>('.tavrik-gantt-view > .ui-bar') as HTMLElement
  const count = () => bar.querySelectorAll('.ui-button').length
  const all = count()
  bar.style.width = '260px'
  await expect.poll(count).toBe(all - 3)
  expect(bar.scrollWidth).toBe(bar.clientWidth)
  bar.style.width = ''
  await expect.poll(count).toBe(all)
})

test('paper has the bars over the rows of their entries', async () => {
  const { place, bar } = await open({
    Logo: { days: 3 },
    'A long name for the roof of the house by the sea': { days: 2 },
    Box: {},
  })
  dispatchEvent(new Event('beforeprint'))
  onTestFinished(() => sendToBrowser('Emulation.setEmulatedMedia', { media: '' }))
  await sendToBrowser('Emulation.setEmulatedMedia', { media: 'print' })
  const { x, y } = middleOf(bar('Box'))
  expect(document.elementFromPoint(x, y)?.closest('[data-gantt-entry]')).toBe(bar('Box'))
  expect(Math.round(y)).toBe(Math.round(middleOf(place.querySelector('[data-key=Box]') as Element).y))
})
