/**
 * Posts each webhook's messages in their order, and tries again while the receiver is in trouble. What waits is lost
 * when the server stops.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { WebhookMessage } from '#contract/webhooks'
import { fetchOutside } from '../links/fetch-outside'
import { log } from '../log'
import { defineService } from '../service'
import { removeWebhook, webhooks } from './records'

const pauses = [1000, 10_000, 60_000]
/** For one webhook. Then the oldest goes. */
const mostWaiting = 1000
const gone = 410
/** Zero: no answer at all. */
const isPassing = (status: number) => status === 0 || status === 429 || status >= 500

export const courier = defineService(runtime => {
  const { database } = runtime
  const waiting = new Map<number, WebhookMessage[]>()
  const stop = new AbortController()
  runtime.own(() => stop.abort())

  async function post(message: WebhookMessage): Promise<number> {
    const webhook = webhooks.find(database, message.webhookId)
    if (!webhook) return gone
    const request = {
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(message),
      mostBytes: 1000,
      isBeginningEnough: true,
    }
    const answer = await fetchOutside(runtime, webhook.url, { method: 'POST', ...request }).catch(() => undefined)
    return answer?.status ?? 0
  }

  async function deliver(message: WebhookMessage): Promise<number> {
    let status = await post(message)
    for (const pause of pauses) {
      if (!isPassing(status)) break
      await wait(pause, undefined, { signal: stop.signal })
      status = await post(message)
    }
    stop.signal.throwIfAborted()
    return status
  }

  async function workOff(id: number, messages: WebhookMessage[]): Promise<void> {
    try {
      for (let message = messages.shift(); message; message = messages.shift()) {
        if ((await deliver(message)) === gone)
          return await runtime.writeAs({})(() => ({ result: removeWebhook(database, id) }))
      }
    } catch (error) {
      if (!stop.signal.aborted) log('A webhook', error)
    } finally {
      waiting.delete(id)
    }
  }

  return {
    send(message: WebhookMessage): void {
      const before = waiting.get(message.webhookId)
      const messages = before ?? []
      if (messages.push(message) > mostWaiting) messages.shift()
      if (before) return
      waiting.set(message.webhookId, messages)
      void workOff(message.webhookId, messages)
    },
  }
})
