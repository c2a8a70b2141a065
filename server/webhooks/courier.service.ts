/**
 * Posts each webhook's messages in their order, and tries again while the receiver is in trouble, be it for a weekend.
 * Messages are written down with the change that they tell of, and struck out once they are delivered or given up: so
 * those that waited when the server stopped leave with its next start. One whose answer was lost arrives twice, under
 * the same uuid.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { WebhookMessage } from '#contract/webhooks'
import { webhookProviders } from '#shared/constants/data-model/connections'
import { fetchOutside } from '../links/fetch-outside'
import { log, logText } from '../log'
import { defineService } from '../service'
import { findNextMessage, findWaitingWebhooks, markFailing, removeMessage, removeWebhook, webhooks } from './records'
import { writeTeamsCard } from './teams-card'

const second = 1000
const minute = 60_000
const hour = 3_600_000
const pauses = [second, 10 * second, minute, 5 * minute, 15 * minute, hour]
const maxRetryMs = 72 * hour
/** A receiver that starts anew is away for less. */
const triesBeforeTelling = 3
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

  /** Whoever looks at the webhook sees that it fails. Its address is a secret: the log names the host only. */
  async function tellState(webhookId: number, status: number): Promise<void> {
    const webhook = webhooks.find(database, webhookId)
    const isFailing = status >= 400 || status === 0
    if (!webhook || isFailing === Boolean(webhook.failing_at)) return
    const { hostname } = new URL(webhook.url)
    if (isFailing)
      logText(`${hostname} takes no messages of webhook ${webhookId}: ${status ? `it answers ${status}` : 'no answer'}`)
    await runtime.writeAs({})(({ now }) => ({ result: markFailing(database, webhookId, isFailing ? now : null) }))
  }

  async function workOff(webhookId: number): Promise<void> {
    let tries = 0
    try {
      for (let next = findNextMessage(database, webhookId); next; next = findNextMessage(database, webhookId)) {
        const { id, message, added_at } = next
        const status = await post(message)
        stop.signal.throwIfAborted()
        const isWaiting = isPassing(status) && Date.now() - added_at < maxRetryMs
        tries = isPassing(status) ? tries + 1 : 0
        if (status !== gone && (!isWaiting || tries > triesBeforeTelling)) await tellState(webhookId, status)
        if (isWaiting) {
          await wait(pauses[tries - 1] ?? hour, undefined, { signal: stop.signal })
          continue
        }
        await runtime.writeAs({})(() => ({
          result: status === gone ? removeWebhook(database, webhookId) : removeMessage(database, id),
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
