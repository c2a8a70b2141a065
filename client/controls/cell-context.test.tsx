import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { makeCellContext } from './cell-context'

test('a change that its writer has dropped is offered to them no more, one that the store never had is', async () => {
  const { scope, store, server, onAnswer } = await openTestPage({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  const { save } = peek(makeCellContext(scope, ObservableValue(null), ObservableValue(true)))
  const notices = () => peek(scope.service('ToastService').toasts$).map(({ message }) => message)

  // Nothing on this device shows it, so its answer is awaited.
  server.refuseNext('UPDATE_LIST_ENTRY', 'FORBIDDEN')
  const refused = save(anEntry('Moved away', {}), { title_text: 'Call Ana' })
  await expect.poll(() => store.getQueue()[0]?.error?.code).toBeDefined()
  await store.dropAction({ uuid: store.getQueue()[0]?.uuid ?? '' })
  expect([await refused, notices()]).toEqual([false, []])

  onAnswer(({ type }) => {
    if (type === 'dispatchRequest') throw new Error('The device is full')
  })
  expect(await save(anEntry('Logo', {}), { title_text: 'Call Ben' })).toBe(false)
  expect(notices()).toEqual(['Call Ben'])
})
