import { expect, onTestFinished, test } from 'vitest'
import type { Category } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { openContent } from '../../server/lists/testing-content'
import { openStore } from '../sync/testing'

test('of two who change different settings of one field, neither takes back what the other did', async () => {
  const { url, signInSample, list, listId, field, ask } = await openContent()
  const store = await openStore({ url, token: signInSample() })
  onTestFinished(store.end)
  await store.load('LIST_ELEMENTS', 'load', { listId })
  // What the colleague does is not told here, as on a device without a connection.
  store.SocketService.close()

  const { uuid, elementData } = field('stage')
  const [first, second, third] = (elementData?.predefinedCategories ?? []) as [Category, Category, Category]
  const theirs = [third, { ...first, name: 'Theirs' }, second]
  const at = { ...list, elementAllId: uuid }
  await ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { name: 'Step', elementData: { ...elementData, multiple: true, predefinedCategories: theirs } },
    at,
  )

  const mine = [first, { ...second, name: 'Mine' }, third]
  const payload = {
    name: field('stage').name,
    elementData: { ...elementData, allowInlineCreation: false, predefinedCategories: mine },
  }
  await store.optimisticState.dispatch({
    action: 'UPDATE_LIST_ELEMENT',
    identifiers: { listId, uuid },
    payload,
    uuid: createUUID(),
    waitForServerResponse: true,
  } as never)
  const elements = await ask('GET lists/:listAllId/elements', list)
  const saved = elements.find(element => element.uuid === uuid)
  expect(saved).toMatchObject({ name: 'Step', elementData: { multiple: true, allowInlineCreation: false } })
  expect(saved?.elementData?.predefinedCategories?.map(({ name }) => name)).toEqual([third.name, 'Theirs', 'Mine'])
})
