import type { AllId, BodyOf } from '#contract/define'
import type { Webhook } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { TavrikError } from '#shared/errors'
import { createUUID } from '#shared/random'
import { table } from '../core/table'
import { getSight } from '../entries/sight'
import { type From, listPlace, requireRight, type Writing } from '../lists/rights'
import type { Database } from '../runtime'

export interface StoredWebhook extends Webhook {
  url: string
  /** The outside application that made it. */
  clientId: number | null
}
export const webhooks = table<StoredWebhook>('webhooks')

const mostOfOneList = 100

export const showWebhook = ({ caller }: From, { url, clientId: _, ...webhook }: StoredWebhook): Webhook =>
  webhook.created_by === caller.user?.id ? { ...webhook, url } : webhook

/** Also after its maker has left the list. */
export function getOwnWebhook({ database, caller }: From, allId: AllId): StoredWebhook {
  const webhook = webhooks.getByAllId(database, allId)
  if (webhook.created_by !== caller.user?.id) throw new TavrikError('FORBIDDEN')
  return webhook
}

export function addWebhook(
  writing: Writing,
  userId: number,
  { listId, provider, triggerType, url, locale, elementId }: BodyOf<'POST webhooks'>,
): StoredWebhook {
  const { database, caller, now } = writing
  requireRight(writing, listPlace(listId), 'createWebhooksForList')
  const isForField = triggerType === triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT
  if (isForField && !getSight(writing, listId).elements.some(({ id }) => id === elementId)) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  if (webhooks.findAll(database, 'listId = ?', listId).length >= mostOfOneList) throw new TavrikError('API_LIMIT_EXCEEDED')
  const made = { uuid: createUUID(), clientId: caller.clientId, created_by: userId, created_at: now }
  return webhooks.add(database, { listId, provider, triggerType, url, locale, elementId: isForField ? elementId : null, ...made } as StoredWebhook)
}

export const removeWebhook = (database: Database, id: number): void => void database.prepare('DELETE FROM webhooks WHERE id = ?').run(id)
