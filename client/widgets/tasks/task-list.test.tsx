import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { partialResult } from '#client/ui'
import type { EntryValues } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { TaskListWidget } from './task-list'

test('a task that goes on for long stands below today at once, also where others fill the first page', async () => {
  const task = (name: string, dates: object) =>
    anEntry(name, { title_text: name, displayString: name, ...dates } as EntryValues)
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Date', 'due', { resourceRole: 'dueDate' }),
  ]
  const page = await openTestPage({
    lists: [aList()],
    elements,
    entries: [
      ...Array.from({ length: 120 }, (_, index) => task(`Later ${index}`, { due_date: '2098-01-01' })),
      task('Fair', { due_date: '2020-01-01', due_endDate: '2099-01-01' }),
    ],
  })
  const { allLists$ } = page.application.get('WorkspacesAndListsLiveCache')
  const virtual = page.application.get('VirtualElementsService')
  const dashboard: Dashboard = {
    scope: 'userView',
    lists$: allLists$,
    fields$: ObservableValue(partialResult({ 1: elements })),
    virtualElements$: page.scope.ComputedObservableValue(virtual.getVirtualElements),
    workspaceId$: ObservableValue(null),
    defaultSourceFilter$: ObservableValue(null),
    canEdit$: ObservableValue(true),
    showEntries() {},
  }
  const widget: WidgetRecord = {
    uuid: 'a',
    type: 'tasks',
    title: 'Tasks',
    settings: { groupByElementKey: 'role:dueDate' },
  }
  const size$ = ObservableValue(500)
  const place = page.show(
    <TaskListWidget
      {...{ widget$: ObservableValue(widget), dashboard, sourceLists$: allLists$, width$: size$, height$: size$ }}
      update={() => {}}
    />,
  )
  const first = () => place.querySelector('.tavrik-badge')?.getAttribute('aria-label')
  await expect.poll(first).toBeTruthy()
  expect(first()).toBe('Fair')
})
