import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Access } from '#contract/accesses'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { aField, aList } from '#shared/entries/testing'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildEntryElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
} from '#shared/expressions/build'
import { openTestPage } from '../../testing'

async function openOrders() {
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
  const opened = await openTestPage({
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
  return { ...opened, prices }
}

test.each([
  ['archived', 'deprecateList', 'Thanks', 'Orders / Cost'],
  ['deleted', 'deleteList', 'Orders / Cost', undefined],
] as const)('before a list is %s, people hear what that changes elsewhere', async (_fate, act, told, untold) => {
  const { application, store, prices, server } = await openOrders()
  server.answer('POST multiple-lists/dependents', () => ({
    totals: ['Orders / Cost'],
    unreadable: [],
    automations: ['Thanks'],
  }))
  const isDone = application.get('ListActionsService')[act](prices)
  const question = () => document.querySelector('[role=alertdialog]')?.textContent
  await expect.poll(question).toContain(told)
  if (untold) expect(question()).not.toContain(untold)
  await userEvent.keyboard('{Escape}')
  expect(await isDone).toBe(false)
  expect((await store.list({ id: 1 }).load())?.deprecated_at).toBeFalsy()

  const selected = { list: prices, listEntryUuids: ['lamp'], shouldDeleteAll: false, filter: {}, count: 1 }
  const deleting = application.get('BulkOperationService').deleteListEntriesViaFilter(selected)
  const isRefused = deleting.then(
    () => false,
    () => true,
  )
  await expect.poll(question).toContain('may change for good: Orders / Cost')
  await userEvent.keyboard('{Escape}')
  expect(await isRefused).toBe(true)
})

test('whoever hides a field from somebody reads where its values can still be seen', async () => {
  const { application, store, server, prices } = await openOrders()
  server.answer('GET lists/:listAllId/deprecated-elements', () => [])
  const price = (await store.elements({ listId: 1 }).load()).find(({ uuid }) => uuid === 'price')
  const access = {
    ...{ uuid: 'ada', listId: 1, roleId: 'readOnlyListUser' },
    elementRestrictions: { mode: elementRestrictionModes.DENY_LIST, elementIds: [price?.id] },
  } as Access
  application
    .get('TavrikUiDialogService')
    .show('ListAccessDetailsDialog', { list: prices, access })
    .catch(() => {})
  const footer = () => document.querySelector('[role=dialog]')?.textContent
  await expect.poll(footer).toMatch(/can still be read in .*: Orders \/ Cost/)
})
