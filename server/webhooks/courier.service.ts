/**
 * Posts each webhook's messages in their order, and tries again while the receiver is in trouble, be it for a weekend.
 * Messages are written down with the change that they tell of, and struck out once they are delivered or given up: so
 * those that waited when the server stopped leave with its next start. One whose answer was lost arrives twice, under
 * the same uuid.
 */
import type { WebhookMessage } from '#contract/webhooks'
import { webhookProviders } from '#shared/constants/data-model/connections'
import { fetchOutside } from '../links/fetch-outside'
import { logText } from '../log'
import type { Runtime } from '../runtime'
import { defineWorker, Postponed } from '../worker'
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

async function post(runtime: Runtime, message: WebhookMessage): Promise<number> {
  const webhook = webhooks.find(runtime.database, message.webhookId)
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
async function tellState({ database, writeAs }: Runtime, webhookId: number, status: number): Promise<void> {
  const webhook = webhooks.find(database, webhookId)
  const isFailing = status >= 400 || status === 0
  if (!webhook || isFailing === Boolean(webhook.failing_at)) return
  const { hostname } = new URL(webhook.url)
  if (isFailing)
    logText(`${hostname} takes no messages of webhook ${webhookId}: ${status ? `it answers ${status}` : 'no answer'}`)
  await writeAs({})(({ now }) => ({ result: markFailing(database, webhookId, isFailing ? now : null) }))
}

const pauseOf = (tries: number) => pauses[tries - 1] ?? hour

export const courier = defineWorker({
  about: 'A webhook',
  // None waits for the receiver of another one.
  lanes: Number.POSITIVE_INFINITY,
  next: ({ database }) => findWaitingWebhooks(database).map(webhookId => ({ key: webhookId, webhookId })),
  async work({ webhookId }, { runtime, signal, failures }) {
    const { database } = runtime
    const next = findNextMessage(database, webhookId)
    if (!next) return undefined
    const { id, message, added_at } = next
    const status = await post(runtime, message)
    signal.throwIfAborted()
    const isWaiting = isPassing(status) && Date.now() - added_at < maxRetryMs
    if (status !== gone && (!isWaiting || failures >= triesBeforeTelling)) await tellState(runtime, webhookId, status)
    if (isWaiting) throw new Postponed(pauseOf)
    return () => (status === gone ? removeWebhook(database, webhookId) : removeMessage(database, id))
  },
})
export default courier
