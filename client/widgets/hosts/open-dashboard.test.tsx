import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { List } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'
import { AggregationWidget } from '../figures/aggregation'
import { openManyListsDashboard } from './open-dashboard'

type Page = Awaited<ReturnType<typeof openTestPage>>

/** One number over all lists of a dashboard. */
function showFigure({ scope, show }: Page, lists: readonly List[]) {
  const dashboard = openManyListsDashboard(scope, {
    lists$: ObservableValue(lists),
    organizationId$: ObservableValue(null),
    canEdit$: ObservableValue(true),
  })
  const size$ = ObservableValue(300)
  const sizes = { width$: size$, height$: size$ }
  const widget$ = ObservableValue({ uuid: 'sum', type: 'aggregation', title: '', settings: { aggregateBy: 'count' } })
  const place = show(
    <AggregationWidget {...{ widget$, dashboard, ...sizes }} sourceLists$={dashboard.lists$} update={() => {}} />,
  )
  return () => place.textContent ?? ''
}

test('while it is not known which lists there are, their entries are no zero', async () => {
  const page = await openTestPage({ lists: [] })
  page.onAnswer(request => {
    if (String((request as { resource?: string }).resource).includes('WORKSPACES'))
      throw new TavrikError('UNKNOWN_ERROR')
  })
  await page.application.get('WorkspacesAndListsLiveCache').reload()
  await expect.poll(showFigure(page, [])).toMatch(/^\D*Try again$/)
})

test('lists whose fields got lost are no zero, each of them is named, and all are counted once the connection is back', async () => {
  const lists = [1, 2].map(id => aList({ id, name: `List ${id}` }))
  const page = await openTestPage({
    lists,
    elements: [1, 2].map(listId => aField('Textfield', `title${listId}`, { listId, isPrimary: true })),
    entries: ['a1', 'b1', 'a2', 'b2', 'c2'].map(name => anEntry(name, { listId: Number(name[1]) })),
  })
  const { onAnswer, server } = page
  const loseFieldsOf = (listIds: readonly number[]) =>
    onAnswer(request => {
      const { type, resource, identifiers } = request as { type: string; resource: string; identifiers: object }
      const { listId = 0 } = (identifiers ?? {}) as { listId?: number }
      if (type === 'loadRequest' && resource === 'LIST_ELEMENTS' && listIds.includes(listId))
        throw new TavrikError('NOT_AVAILABLE_OFFLINE')
    })
  const reconnect = () => [true, false].forEach(server.cut)
  let stopLosing = loseFieldsOf([1, 2])
  const read = showFigure(page, lists)
  await expect.poll(read).toMatch(/^\D*Try again$/)
  stopLosing()
  stopLosing = loseFieldsOf([2])
  reconnect()
  await expect.poll(read).toMatch(/List 2 could not be loaded.*2$/)
  stopLosing()
  reconnect()
  await expect.poll(read).toBe('5')
})
