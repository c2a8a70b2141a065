import { expect, onTestFinished, test, vi } from 'vitest'
import type { StoreRequest } from '#contract/store'
import { openServer, openStore } from '../actions/testing'
import { makeEndpoint } from './endpoint'
import type { MessageLine } from './lines'

/** Speaks for pages to a store that outlives them. */
async function open() {
  vi.stubGlobal('navigator', {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.unstubAllGlobals())
  const server = openServer()
  for (const uuid of ['aa', 'bb']) server.create(uuid)
  const opened = await openStore({ server })
  const { store } = opened
  const answer = async (request: StoreRequest) =>
    request.type === 'dispatchRequest'
      ? store.dispatch(request.params)
      : Reflect.get(store, (request as { function: string }).function)((request as { params: object }).params)
  const endpoint = makeEndpoint({ answer, getState: async () => [] }, () => {})

  function openPage(page: string) {
    const line: MessageLine = { postMessage: () => {}, addEventListener: () => {} }
    endpoint.hear(line, { type: 'hello', page })
    const ask = (request: object) => endpoint.hear(line, { ...request, sentByTavrikSDK: true, messageId: 1 })
    const command = (name: string, transactionId: string) => () =>
      ask({ type: 'commandRequest', function: `${name}Transaction`, params: { transactionId } })
    const write = (uuid: string, transactionId: string) => () =>
      ask({
        type: 'dispatchRequest',
        params: {
          uuid: `write ${uuid}`,
          action: 'UPDATE_LIST_ENTRY',
          identifiers: { listId: 1, uuid },
          payload: { title_text: 'Pasted' },
          transactionId,
        },
      })
    return {
      leave: () => endpoint.hear(line, { type: 'disconnect' }),
      /** What it says, one after the other, to paste into two entries. */
      paste: (id: string) => [command('begin', id), write('aa', id), write('bb', id), command('commit', id)],
    }
  }
  return { ...opened, server, openPage }
}
const settled = () => new Promise(resolve => setTimeout(resolve))

test.each([
  ['before it began', 0],
  ['after it began', 1],
  ['between two rows', 2],
  ['before its end', 3],
])('a paste whose page said goodbye %s is sent once the next page makes it again', async (_case, heardBefore) => {
  const { openPage, store, server } = await open()
  const gone = openPage('gone')
  const said = gone.paste('first').slice(0, 3)
  for (const say of said.slice(0, heardBefore)) say()
  gone.leave()
  // A page runs on for a moment after that.
  for (const say of said.slice(heardBefore)) say()
  await settled()
  const shownAlone = store.getQueue().length
  for (const say of openPage('next').paste('second')) {
    say()
    await settled()
  }
  expect(shownAlone).toBe(0)
  await expect.poll(() => server.carriedOut).toEqual(['write aa', 'write bb'])
})

test('a paste that the next page makes again stays, also where the store hears only then that the first one has gone', async () => {
  const { openPage, server } = await open()
  const gone = openPage('gone')
  for (const say of gone.paste('first').slice(0, 3)) say()
  await settled()
  const next = openPage('next').paste('second')
  for (const say of next.slice(0, 3)) {
    say()
    await settled()
  }
  gone.leave()
  next[3]?.()
  await expect.poll(() => server.carriedOut).toEqual(['write aa', 'write bb'])
})
