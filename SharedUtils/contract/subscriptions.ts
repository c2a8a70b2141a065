/** What a person follows, and is told of: a list, the entries of one of its saved filters, or one entry. */
import { integer, requests, resources, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

/** With neither a filter nor an entry it means the whole list. */
export interface Subscription {
  id: number
  userId: number
  listId: number
  filterId: number | null
  listEntryId: number | null
  created_at: string
  /** What it is about, as the user sees it. Only in the list of all. */
  list?: Pick<List, 'id' | 'uuid' | 'shortId' | 'name' | 'resourceType' | 'itemName' | 'itemNamePlural'>
  filter?: { id: number; name: string }
  listEntry?: Pick<ListEntry, 'id' | 'uuid' | 'shortId' | 'listId' | 'displayString'>
}

export const subscriptionResources = resources({ SUBSCRIPTION: { id: integer } })

/** An empty answer: the person does not follow it. */
const ifFollowed = { answer: type<Subscription | undefined>() } as const
const follows = { body: {}, answer: type<Subscription>() } as const

export const subscriptionRequests = requests({
  'GET users/me/subscriptions': { answer: type<Subscription[]>() },
  'GET users/me/subscriptions/lists/:listAllId': ifFollowed,
  'POST users/me/subscriptions/lists/:listAllId': follows,
  'DELETE users/me/subscriptions/lists/:listAllId': ifFollowed,
  'GET users/me/subscriptions/lists/:listAllId/filter/:filterAllId': ifFollowed,
  'POST users/me/subscriptions/lists/:listAllId/filter/:filterAllId': follows,
  'DELETE users/me/subscriptions/lists/:listAllId/filter/:filterAllId': ifFollowed,
  'GET users/me/subscriptions/lists/:listAllId/entries/:entryAllId': ifFollowed,
  'POST users/me/subscriptions/lists/:listAllId/entries/:entryAllId': follows,
  'DELETE users/me/subscriptions/lists/:listAllId/entries/:entryAllId': ifFollowed,
})

declare module '#contract/define' {
  interface Resources {
    /** The server alone has these. */
    SUBSCRIPTION: Subscription
  }
  interface ResourceIdentifiers extends SubscriptionResources {}
  interface Requests extends SubscriptionRequests {}
}
declare module '#contract/socket' {
  interface Pushes {
    subscriptions: { data: Subscription[] }
  }
}
type SubscriptionResources = typeof subscriptionResources
type SubscriptionRequests = typeof subscriptionRequests
