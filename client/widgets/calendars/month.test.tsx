import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { openManyListsDashboard } from '../hosts/open-dashboard'
import { MonthOverviewWidget } from './month'

test('an entry that is added to the panel of a day is due on that day', async () => {
  const lists = [aList()]
  const { scope, show, store } = await openTestPage({
    lists,
    elements: [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due', { resourceRole: 'dueDate' })],
  })
  const dashboard = openManyListsDashboard(scope, {
    lists$: ObservableValue(lists),
    organizationId$: ObservableValue(null),
    canEdit$: ObservableValue(true),
  })
  const size$ = ObservableValue(400)
  const widget$ = ObservableValue({ uuid: 'month', type: 'monthOverview', title: '', settings: {} })
  const place = show(
    <MonthOverviewWidget
      {...{ widget$, dashboard, width$: size$, height$: size$ }}
      sourceLists$={dashboard.lists$}
      update={() => {}}
    />,
  )
  await expect.poll(() => place.querySelector('[aria-busy=false]')).not.toBeNull()
  await userEvent.click(place.querySelector('.tavrik-month__days button:not(.is-outside)') as Element)
  const add = () => document.querySelector('.tavrik-sidepanel__tools button:last-of-type[aria-label]')
  await expect.poll(add).not.toBeNull()
  await userEvent.click(add() as Element)
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Inspection{Enter}')
  await expect
    .poll(() => store.entries({ listId: 1 }).load())
    .toMatchObject([{ title_text: 'Inspection', due_date: expect.stringMatching(/^\d{4}-\d\d-01/) }])
})
