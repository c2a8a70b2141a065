/**
 * Posts each webhook's messages in their order, and tries again while the receiver is in trouble. Messages are written
 * down with the change that they tell of, and struck out once they are delivered or given up: so those that waited when
 * the server stopped leave with its next start. One whose answer was lost arrives twice, under the same uuid.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { WebhookMessage } from '#contract/webhooks'
import { webhookProviders } from '#shared/constants/data-model/connections'
import { fetchOutside } from '../links/fetch-outside'
import { log } from '../log'
import { defineService } from '../service'
import { findNextMessage, findWaitingWebhooks, removeMessage, removeWebhook, webhooks } from './records'
import { writeTeamsCard } from './teams-card'

const pauses = [1000, 10_000, 60_000]
const gone = 410
/** Zero: no answer at all. */
const isPassing = (status: number) => status === 0 || status === 429 || status >= 500

export const courier = defineService(runtime => {
  const { database } = runtime
  /** Whose messages are on their way. */
  const busy = new Set<number>()
  const stop = new AbortController()
  runtime.own(() => stop.abort())

  async function post(message: WebhookMessage): Promise<number> {
    const webhook = webhooks.find(database, message.webhookId)
    if (!webhook) return gone
    const request = {
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(webhook.provider === webhookProviders.msteams.id ? writeTeamsCard(message) : message),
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

  async function workOff(webhookId: number): Promise<void> {
    try {
      for (let next = findNextMessage(database, webhookId); next; next = findNextMessage(database, webhookId)) {
        const { id, message } = next
        const isGone = (await deliver(message)) === gone
        await runtime.writeAs({})(() => ({
          result: isGone ? removeWebhook(database, webhookId) : removeMessage(database, id),
        }))
      }
    } catch (error) {
      if (!stop.signal.aborted) log('A webhook', error)
    } finally {
      busy.delete(webhookId)
    }
  }

  function deliverAll(webhookId: number): void {
    if (busy.has(webhookId)) return
    busy.add(webhookId)
    void workOff(webhookId)
  }

  for (const webhookId of findWaitingWebhooks(database)) deliverAll(webhookId)
  return { deliverAll }
})
export default courier
