import { expect, test } from 'vitest'
import { page as browserPage, userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { partialResult } from '#client/ui'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { findFurtherColumns, type ProjectColumn } from './columns'
import { ProjectsOverviewWidget } from './projects'

async function showProjects(timezone: string) {
  const entries = [anEntry('Logo')]
  const list = aList({ settings: { startDate: '2026-03-05', endDate: '2026-03-09' } })
  const page = await openTestPage({ user: { timezone }, lists: [list], elements: taskFields, entries })
  const { allLists$ } = page.application.get('WorkspacesAndListsLiveCache')
  const dashboard: Dashboard = {
    scope: 'userView',
    lists$: allLists$,
    fields$: ObservableValue(partialResult({ 1: taskFields })),
    virtualElements$: ObservableValue([]),
    workspaceId$: ObservableValue(null),
    defaultSourceFilter$: ObservableValue(null),
    canEdit$: ObservableValue(true),
    showEntries() {},
  }
  const widget: WidgetRecord = { uuid: 'projects', type: 'projects', title: 'Projects', settings: {} }
  const size$ = ObservableValue(900)
  const place = page.show(
    <ProjectsOverviewWidget
      {...{ widget$: ObservableValue(widget), dashboard, sourceLists$: allLists$, width$: size$, height$: size$ }}
      update={() => {}}
    />,
  )
  return { ...page, place }
}

test.each(['America/New_York', 'Europe/Berlin', 'Pacific/Auckland'])(
  'a project keeps its days in %s, also when another one is chosen',
  async timezone => {
    // A narrow widget has no room for the days.
    await browserPage.viewport(900, 700)
    const { application, place, server } = await showProjects(timezone)
    const dates = () => place.querySelector('[aria-label="03/05/2026 - 03/09/2026"]')
    await expect.poll(dates).not.toBeNull()
    await userEvent.click(dates() as Element)
    const day = () => document.querySelector('[data-day="2026-03-04"] button')
    await expect.poll(day).not.toBeNull()
    await userEvent.click(day() as Element)
    const [dialog] = application.get('TavrikUiDialogService').openDialogContainers$.getValue()
    await dialog?.controller.pages.submit(dialog.controller.base, reasonsToCloseDialog.submitButtonClicked)
    const sent = () => server.actions.at(-1)?.payload
    await expect.poll(sent).toMatchObject({ settings: { startDate: '2026-03-04', endDate: '2026-03-09' } })
  },
)

const columns = ['name', 'total', 'description', 'a', 'b', 'c'].map(
  (key): ProjectColumn => ({ key, title: key, type: 'string', getValue: () => null }),
)
test.each([
  ['a narrow widget', 'name', 400, ''],
  ['a narrow one sorted by a figure', 'b', 400, 'b'],
  ['a wide one', 'name', 850, 'description a'],
  ['a wide one sorted by a figure', 'c', 850, 'description c'],
])('%s shows what there is room for', (_case, sortedBy, width, shown) => {
  const found = findFurtherColumns(columns, sortedBy, width)
  expect(found.map(({ key }) => key).join(' ')).toBe(shown)
})
