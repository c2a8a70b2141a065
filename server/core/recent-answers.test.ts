/*
 * Passes fake requests, bearing just the method, URL and headers that the key is made from, to the
 * function that makeRecentAnswers gives, and watches when the work behind them runs again.
 */
import type { IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { requestHeaders } from '#contract/socket'
import { makeRecentAnswers } from './recent-answers'

test('a command is carried out once, but long answers do not fill the memory, nor do many', async () => {
  const answerOnce = makeRecentAnswers()
  const carriedOut: string[] = []
  const ask = async (name: string, length: number) => {
    const incoming = { method: 'POST', url: '/', headers: { [requestHeaders.commandUuid]: name } }
    const answer = await answerOnce(incoming as unknown as IncomingMessage, async () => {
      carriedOut.push(name)
      return new Response(length ? 'a'.repeat(length) : null, { status: length ? 200 : 204 })
    })
    return (await answer.text()).length
  }
  const twice = async (name: string, length: number) => [await ask(name, length), await ask(name, length)]
  expect([await twice('short', 10), await twice('empty', 0), await twice('long', 2_000_000)]).toEqual([
    [10, 10],
    [0, 0],
    [2_000_000, 2_000_000],
  ])
  // 2,000,000 bytes are more than the 1,000,000 kept of one answer, so 'long' is forgotten and
  // runs twice.
  expect(carriedOut).toEqual(['short', 'empty', 'long', 'long'])
  // 60 times 900,000 bytes make 54,000,000, over the 50,000,000 kept in all. The oldest go first,
  // so 'short' has to run again.
  for (let count = 0; count < 60; count++) await ask(`one of many ${count}`, 900_000)
  await ask('short', 10)
  expect(carriedOut.at(-1)).toBe('short')
})

test('a long answer goes out while it is made', async () => {
  const answerOnce = makeRecentAnswers()
  const incoming = { method: 'POST', url: '/', headers: { [requestHeaders.commandUuid]: 'a' } }
  let made = 0
  const endless = new ReadableStream({
    pull(controller) {
      made++
      controller.enqueue(new Uint8Array(100_000))
    },
  })
  // This resolves once 11 pieces, more than 1,000,000 bytes, are gathered: waiting for the end
  // would take forever.
  const answer = await answerOnce(incoming as unknown as IncomingMessage, async () => new Response(endless))
  const reader = answer.body?.getReader()
  for (let count = 0; count < 30; count++) expect((await reader?.read())?.value).toHaveLength(100_000)
  await reader?.cancel()
  expect(made).toBeLessThan(40)
})
