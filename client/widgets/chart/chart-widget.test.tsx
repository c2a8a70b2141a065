import { expect, test } from 'vitest'
import { ObservableValue, text } from '#client/core'
import { partialResult } from '#client/ui'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { ChartWidget } from './chart-widget'

const elements = [
  ...taskFields.filter(({ uuid }) => uuid !== 'due'),
  aField('Date', 'due', { resourceRole: 'dueDate' }),
  aField('Number', 'hours', {
    elementData: { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } } as never,
  }),
]
const task = (title: string, stage: number, hours: number, people = [1]) =>
  anEntry(title, { stage_categories: [stage], people_persons: people, hours_number: hours } as object)
const chartBy = (groupByLevel1ElementUuid: string, aggregateByElementUuid = 'count', more = {}): WidgetRecord => ({
  uuid: 'chart',
  type: 'listChart',
  title: 'Tasks',
  settings: { chartTypeKey: 'bar', groupByLevel1ElementUuid, aggregateByElementUuid, ...more },
})

async function showChart(first: WidgetRecord, entries: ReturnType<typeof task>[]) {
  const { show } = await openTestPage({ elements, entries })
  const canEdit$ = ObservableValue(true)
  const dashboard: Dashboard = {
    scope: 'listView',
    lists$: ObservableValue([aList()]),
    fields$: ObservableValue(partialResult({ 1: elements })),
    virtualElements$: ObservableValue(null),
    workspaceId$: ObservableValue(1),
    defaultSourceFilter$: ObservableValue(null),
    canEdit$,
    showEntries() {},
  }
  const widget$ = ObservableValue(first)
  const size$ = ObservableValue(300)
  const place = show(
    <ChartWidget
      {...{ widget$, dashboard, sourceLists$: dashboard.lists$, width$: size$, height$: size$ }}
      update={() => {}}
    />,
  )
  return { place, widget$, canEdit$ }
}

test('a task that two people share is one task, with one budget, in the legend of their bars', async () => {
  const entries = [task('Logo', 1, 2.1), task('Poster', 1, 4.2, [1, 2]), task('Flyer', 3, 1)]
  const byStage = { groupByLevel2ElementUuid: 'stage' }
  const { place, widget$ } = await showChart(chartBy('people', 'count', byStage), entries)
  const read = () =>
    [...place.querySelectorAll('.tavrik-widget-chart__legend li')].map(({ textContent }) => textContent).join()
  await expect.poll(read).toBe('To do2,Done1')
  widget$.setValue(chartBy('people', 'hours', byStage))
  await expect.poll(read).toBe('To do€ 6.30,Done€ 1.00')
})

test('another question never shows the last answer as its own, nor nothing', async () => {
  const entries = [task('Logo', 1, 2), task('Poster', 3, 4), task('Flyer', 3, 1)]
  const { place, widget$, canEdit$ } = await showChart(chartBy('stage'), entries)
  const read = () => [...place.querySelectorAll('li button')].map(({ textContent }) => textContent).join()
  await expect.poll(read).toBe('To do: 1,Done: 2')

  const seen = new Set([read()])
  new MutationObserver(() => seen.add(read())).observe(place, { childList: true, subtree: true, characterData: true })
  const answers: [WidgetRecord, string][] = [
    [chartBy('people'), 'Mara Lindqvist: 3'],
    [chartBy('taskStatus'), 'Completed: 2,Without a date: 1'],
    [chartBy('taskStatus', 'hours'), 'Completed: € 5.00,Without a date: € 2.00'],
  ]
  for (const [widget, answer] of answers) {
    widget$.setValue(widget)
    await expect.poll(read).toBe(answer)
  }
  expect([...seen]).toEqual(['To do: 1,Done: 2', ...answers.map(([, answer]) => answer)])

  const warning = text('WIDGETS.CHART.MEASURE_GONE')
  expect(place.textContent).not.toContain(warning)
  widget$.setValue(chartBy('stage', 'hidden'))
  await expect.poll(() => place.textContent).toContain(warning)
  await expect.poll(read).toBe('To do: 1,Done: 2')

  // Only who can change the chart is asked for another field.
  widget$.setValue(chartBy('hidden'))
  await expect.poll(() => place.textContent).toContain(text('WIDGETS.CHART.CHOOSE_FIELD'))
  canEdit$.setValue(false)
  await expect.poll(() => place.textContent).toBe(text('WIDGETS.CHART.FIELD_NOT_SHARED'))
})
