import type { AllId, BodyOf } from '#contract/define'
import type { Webhook, WebhookMessage } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { idsOf } from '../accesses/records'
import { table } from '../core/table'
import { getVisibleList } from '../entries/visible-list'
import { findRight, listTarget, permits, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

export interface StoredWebhook extends Webhook {
  url: string
  /** The outside application that made it. */
  clientId: number | null
}
export const webhooks = table<StoredWebhook>('webhooks')

const maxOfOneList = 100

export const showWebhook = ({ caller }: ReadContext, { url, clientId: _, ...webhook }: StoredWebhook): Webhook =>
  webhook.created_by === caller.user?.id ? { ...webhook, url } : webhook

/** Also after its maker has left the list. Ids count up: whoever sees no webhooks there does not learn which exist. */
export function getOwnWebhook(from: ReadContext, allId: AllId): StoredWebhook {
  const webhook = webhooks.getByAllId(from.database, allId)
  if (webhook.created_by === from.caller.user?.id) return webhook
  const isKnown = permits(findRight(from, listTarget(webhook.listId)), 'getWebhooksForList')
  throw new TavrikError(isKnown ? 'FORBIDDEN' : 'NOT_FOUND')
}

export function addWebhook(
  writing: WriteContext,
  userId: number,
  { listId, provider, triggerType, url, locale, elementId }: BodyOf<'POST webhooks'>,
): StoredWebhook {
  const { database, caller, now } = writing
  requireRight(writing, listTarget(listId), 'createWebhooksForList')
  const isForField = triggerType === triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT
  if (isForField && !getVisibleList(writing, listId).elements.some(({ id }) => id === elementId))
    throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  if (webhooks.findAll(database, 'listId = ?', listId).length >= maxOfOneList)
    throw new TavrikError('API_LIMIT_EXCEEDED')
  const made = { uuid: createUUID(), clientId: caller.clientId, created_by: userId, created_at: now }
  return webhooks.add(database, {
    listId,
    provider,
    triggerType,
    url,
    locale,
    elementId: isForField ? elementId : null,
    ...made,
  } as StoredWebhook)
}

export const removeWebhook = (database: Database, id: number): void =>
  void database.prepare('DELETE FROM webhooks WHERE id = ?').run(id)

/** For one webhook. Then the oldest goes. */
const maxWaitingMessages = 1000

/** As a part of the change that it tells of. */
export function addMessage(database: Database, message: WebhookMessage): void {
  const { webhookId } = message
  database
    .prepare('INSERT INTO webhookMessages (webhookId, message, added_at) VALUES (?, ?, ?)')
    .run(webhookId, JSON.stringify(message), Date.now())
  database
    .prepare(
      `DELETE FROM webhookMessages WHERE id IN
        (SELECT id FROM webhookMessages WHERE webhookId = ? ORDER BY id DESC LIMIT -1 OFFSET ${maxWaitingMessages})`,
    )
    .run(webhookId)
}

export function findNextMessage(database: Database, webhookId: number) {
  const row = database
    .prepare('SELECT id, message, added_at FROM webhookMessages WHERE webhookId = ? ORDER BY id LIMIT 1')
    .get(webhookId) as { id: number; message: string; added_at: number } | undefined
  return row && { ...row, message: JSON.parse(row.message) as WebhookMessage }
}

export const removeMessage = (database: Database, id: number): void =>
  void database.prepare('DELETE FROM webhookMessages WHERE id = ?').run(id)

/** Since when its receiver takes nothing. */
export const markFailing = (database: Database, id: number, since: string | null): void =>
  void database.prepare('UPDATE webhooks SET failing_at = ? WHERE id = ?').run(since, id)

export const findWaitingWebhooks = (database: Database): number[] =>
  idsOf(database, 'SELECT DISTINCT webhookId AS id FROM webhookMessages')
