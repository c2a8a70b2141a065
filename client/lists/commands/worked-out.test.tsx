import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList } from '#shared/entries/testing'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildEntryElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
} from '#shared/expressions/build'
import { openTestPage } from '../../testing'

test('before a list is archived, people hear what other lists work out from it', async () => {
  const prices = aList({ id: 1, name: 'Prices' })
  const orders = aList({ id: 2, name: 'Orders' })
  const cost = buildAggregateEntryReferencesToNumberExpression({
    references: buildEntryElementValueExpression({
      element: { uuid: 'goods' },
      entryIdentifiers: buildFormulaIterationEntryExpression(),
    }),
    operator: 'sum',
    iteratee: buildEntryElementValueExpression({
      element: { uuid: 'price' },
      entryIdentifiers: buildReferencesIterationEntryExpression(),
    }),
  })
  const { application, store } = await openTestPage({
    lists: [prices, orders],
    elements: [
      aField('Number', 'price'),
      aField('References', 'usedIn', { elementData: { childList: { id: 2 }, mirrorElementUUID: 'goods' } }),
      aField('References', 'goods', { listId: 2, elementData: { childList: { id: 1 }, mirrorElementUUID: 'usedIn' } }),
      aField('Number', 'cost', {
        listId: 2,
        name: 'Cost',
        formulaData: { expression: buildNumberElementValueExpression({ number: cost }) },
      }),
    ],
  })
  const isArchived = application.get('ListActionsService').deprecateList(prices)
  const question = () => document.querySelector('[role=alertdialog]')?.textContent
  await expect.poll(question).toContain('Orders / Cost')
  await userEvent.keyboard('{Escape}')
  expect(await isArchived).toBe(false)
  expect((await store.list({ id: 1 }).load())?.deprecated_at).toBeFalsy()
})
