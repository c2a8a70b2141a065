/**
 * `SubscriptionService`: what the signed-in user follows: a list, a saved filter of it, or one entry. Remembers the
 * answers as long as the page lives; whoever shows one listens to `onChange` and asks again.
 */
import { type Needs, TavrikChangeCallbackMixin, text } from '#client/core'
import { describeError } from '#client/shell'
import type { Subscription } from '#contract/subscriptions'
import { TavrikError } from '#shared/errors/errors'

export type SubscriptionService = ReturnType<typeof makeSubscriptionService>
declare module '#client/core' {
  interface Services {
    SubscriptionService: SubscriptionService
  }
}

type Followed = Pick<Subscription, 'listId'> & Partial<Pick<Subscription, 'filterId' | 'listEntryId'>>
const keyOf = ({ listId, filterId, listEntryId }: Followed) => {
  if (listEntryId) return `${listId} entry ${listEntryId}`
  return filterId ? `${listId} filter ${filterId}` : String(listId)
}

type Dependencies = Needs<'SubscriptionModelService' | 'AuthenticationService' | 'ToastService' | 'ApplicationEventBus'>

export function makeSubscriptionService(needed: Dependencies) {
  const { SubscriptionModelService: model, AuthenticationService, ToastService, ApplicationEventBus } = needed
  const answers = new Map<string, boolean>()
  const callbacks = TavrikChangeCallbackMixin<unknown>()

  // Whoever signs in next follows something else.
  ApplicationEventBus.on('tavrik-user-logged-out', () => answers.clear())
  ApplicationEventBus.on('socket::push::subscriptions', ({ action, data }) => {
    for (const subscription of data) answers.set(keyOf(subscription), action === 'create')
    callbacks.triggerChange(undefined)
  })

  async function isFollowed(followed: Followed, ask: () => Promise<Subscription | undefined>): Promise<boolean> {
    if (AuthenticationService.isGuest()) return false
    const known = answers.get(keyOf(followed))
    if (known !== undefined) return known
    const isSubscribed = Boolean(await ask())
    answers.set(keyOf(followed), isSubscribed)
    return isSubscribed
  }
  /** The change shows when the server has made it. */
  async function change(followed: Followed, isSubscribed: boolean, ask: () => Promise<Subscription | undefined>) {
    try {
      const answer = await ask()
      if (answer || !isSubscribed) answers.set(keyOf(followed), isSubscribed)
      callbacks.triggerChange(answer)
      return answer
    } catch (error) {
      const message = describeError(TavrikError.from(error)) || text('ERRORS.UNKNOWN_ERROR.NAME')
      ToastService.create({ type: 'error', message, showOkayButton: true })
      return undefined
    }
  }

  return {
    onChange: callbacks.onChange,
    triggerChange: callbacks.triggerChange,
    isUserSubscribedToList: (listId: number) =>
      isFollowed({ listId }, () => model.getListSubscriptionForMe(listId)).catch(() => false),
    isUserSubscribedToFilter: (listId: number, filterId: number) =>
      isFollowed({ listId, filterId }, () => model.getFilterSubscriptionForMe(listId, filterId)),
    isUserSubscribedToEntry: async (listId: number, listEntryId: number | undefined) =>
      listEntryId === undefined
        ? false
        : isFollowed({ listId, listEntryId }, () => model.getEntrySubscriptionForMe(listId, listEntryId)),

    subscribeMeToList: (listId: number) => change({ listId }, true, () => model.createListSubscriptionForMe(listId)),
    unsubscribeMeFromList: (listId: number) =>
      change({ listId }, false, () => model.deleteListSubscriptionForMe(listId)),
    subscribeMeToFilter: (listId: number, filterId: number) =>
      change({ listId, filterId }, true, () => model.createFilterSubscriptionForMe(listId, filterId)),
    unsubscribeMeFromFilter: (listId: number, filterId: number) =>
      change({ listId, filterId }, false, () => model.deleteFilterSubscriptionForMe(listId, filterId)),
    subscribeMeToEntry: (listId: number, listEntryId: number) =>
      change({ listId, listEntryId }, true, () => model.createEntrySubscriptionForMe(listId, listEntryId)),
    unsubscribeMeFromEntry: (listId: number, listEntryId: number) =>
      change({ listId, listEntryId }, false, () => model.deleteEntrySubscriptionForMe(listId, listEntryId)),

    async getSubscriptionsForMe(): Promise<Subscription[]> {
      const subscriptions = await model.getSubscriptionsForMe()
      for (const subscription of subscriptions) answers.set(keyOf(subscription), true)
      callbacks.triggerChange(subscriptions)
      return subscriptions
    },
    /** For whoever learned the answer another way. */
    setUserIsSubscribedToList(given: { listId: number; isSubscribed: boolean; triggerChange?: boolean }): void {
      const { listId, isSubscribed, triggerChange = true } = given
      const name = 'SubscriptionService::setUserIsSubscribedToList'
      if (!listId) throw new Error(`${name}: listId is required`)
      if (isSubscribed === undefined) throw new Error(`${name}: isSubscribed is required`)
      answers.set(keyOf({ listId }), isSubscribed)
      if (triggerChange) callbacks.triggerChange(undefined)
    },
  }
}
