/**
 * Addresses outside to which the server posts what happens in a list, as far as whoever made the webhook may see it.
 */
import type { Activity } from '#contract/activities'
import { commands, integer, requests, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { webAddress } from '#contract/links'
import type { Notification } from '#contract/notifications'
import { type TriggerType, triggerTypes } from '#shared/constants/data-model/connections'

export interface Webhook {
  id: number
  uuid: string
  listId: number
  provider: string
  triggerType: TriggerType
  /** The field that is watched, with ENTRIES_CHANGED_FOR_ELEMENT. */
  elementId: number | null
  /** The language of `text`. */
  locale: string | null
  /** Only for its maker: whoever knows the address can post there. */
  url?: string
  created_by: number
  created_at: string
  /** Since when its receiver has taken no message. They wait for three days. */
  failing_at?: string | null
}

/** What is posted, as JSON. A receiver that answers 410 ends its webhook. */
export interface WebhookMessage extends Pick<Webhook, 'listId' | 'triggerType'> {
  /** The same when a message comes again. */
  uuid: string
  webhookId: number
  /** For receivers that show it to people. */
  text: string
  entries?: ListEntry[]
  activities?: Activity[]
  notifications?: Notification[]
}

const newWebhook = {
  listId: integer,
  provider: { type: 'string', customCheck: (name: string) => name !== '' && name.length <= 50 },
  triggerType: { type: 'number', customCheck: (given: number) => Object.values<number>(triggerTypes).includes(given) },
  url: { ...webAddress, isSecret: true },
  locale: { type: ['string', 'null', 'absent'], customCheck: (key?: string | null) => !key || key.length <= 20 },
  elementId: { type: ['number', 'null', 'absent'] },
} as const

export const webhookRequests = requests({
  'GET lists/:listAllId/webhooks': { answer: type<Webhook[]>() },
  'POST webhooks': { body: newWebhook, answer: type<Webhook>() },
  /** This and the next are for its maker only. */
  'GET webhooks/:webhookId': { answer: type<Webhook>() },
  'DELETE webhooks/:webhookId': { answer: type<void>() },
})

export const webhookCommands = commands({
  getWebhooksForList: { params: { listId: integer }, result: type<Webhook[]>() },
  createThirdPartyWebhook: { params: newWebhook, result: type<Webhook>() },
  getThirdPartyWebhook: { params: { webhookId: integer }, result: type<Webhook>() },
  deleteThirdPartyWebhook: { params: { webhookId: integer }, result: type<null>() },
})

declare module '#contract/define' {
  interface Requests extends WebhookRequests {}
  interface Commands extends WebhookCommands {}
}
type WebhookRequests = typeof webhookRequests
type WebhookCommands = typeof webhookCommands
