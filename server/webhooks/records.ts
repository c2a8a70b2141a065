import type { AllId, BodyOf } from '#contract/define'
import type { Webhook } from '#contract/webhooks'
import { triggerTypes } from '#shared/constants/data-model/connections'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { table } from '../core/table'
import { getVisibleList } from '../entries/visible-list'
import { listTarget, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

export interface StoredWebhook extends Webhook {
  url: string
  /** The outside application that made it. */
  clientId: number | null
}
export const webhooks = table<StoredWebhook>('webhooks')

const mostOfOneList = 100

export const showWebhook = ({ caller }: ReadContext, { url, clientId: _, ...webhook }: StoredWebhook): Webhook =>
  webhook.created_by === caller.user?.id ? { ...webhook, url } : webhook

/** Also after its maker has left the list. */
export function getOwnWebhook({ database, caller }: ReadContext, allId: AllId): StoredWebhook {
  const webhook = webhooks.getByAllId(database, allId)
  if (webhook.created_by !== caller.user?.id) throw new TavrikError('FORBIDDEN')
  return webhook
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
  if (webhooks.findAll(database, 'listId = ?', listId).length >= mostOfOneList)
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
