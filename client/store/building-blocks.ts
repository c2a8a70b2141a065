/**
 * What the accessors are made of: loads, subscriptions, actions, broadcasts and commands. An accessor holds no data. It
 * is made anew with every call, and two for the same record share what was loaded.
 */
import type { Stop } from '#client/core'
import type {
  ActionName,
  ActionObject,
  CommandName,
  CommandParamsOf,
  CommandResultOf,
  IdentifiersOf,
  LoadedOf,
  LoadedResource,
  LoaderName,
  LoadIdentifiersOf,
  LoadParamsOf,
  PayloadOf,
  ResourceName,
} from '#contract/define'
import type { BroadcastAddress, ResourceChanged } from '#contract/store'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { Channel } from './channel'
import type { StoreEventHub } from './events'

/** Left out where there is nothing that must be given. */
type Input<Params> = undefined extends Params ? [] : object extends Params ? [params?: Params] : [params: Params]
export type LoadFunction<R extends LoadedResource, Name extends LoaderName<R>> = (
  ...params: Input<LoadParamsOf<R, Name>>
) => Promise<LoadedOf<R, Name>>
export type Command<Name extends CommandName> = (
  ...params: Input<CommandParamsOf<Name>>
) => Promise<CommandResultOf<Name>>

/** How long an answer serves others who ask the same: while it is on its way, or until the resource changes. */
type Cache = 'short' | 'long'

/** Records of one list, say, and what became of them. */
export interface RecordChanges<T> {
  added?: readonly T[]
  changed?: readonly T[]
  removed?: readonly T[]
  deleted?: readonly T[]
  reloadNeeded?: true
  user?: User
}

/** The change concerns others: whoever subscribed hears nothing of it. */
export const unconcerned = Symbol('RESOURCE_DID_NOT_CHANGE')

interface Subscription<T> {
  resource: ResourceName
  identifiers: object
  /** What the callback gets; without it the whole event. */
  transform(event: ResourceChanged): T | typeof unconcerned | Promise<T | typeof unconcerned>
}

export interface Blocks {
  makeLoader<R extends LoadedResource, Name extends LoaderName<R>>(
    name: Name,
    resource: R,
    identifiers: LoadIdentifiersOf<R, Name>,
    cache?: Cache,
  ): LoadFunction<R, Name>
  /**
   * Several loads of a resource under their own names, without a cache. Those that the contract does not describe yet
   * are not offered.
   */
  makeLoaders<R extends LoadedResource, const Name extends string>(
    resource: R,
    identifiers: LoadIdentifiersOf<R, LoaderName<R>>,
    names: readonly Name[],
  ): { [Known in Name & LoaderName<R>]: LoadFunction<R, Known> }
  makeSubscribe<T>(subscription: Subscription<T>): (callback: (value: T) => void) => Stop
  makeActionBuilder<Name extends ActionName>(
    identifiers: IdentifiersOf<Name>,
    action: Name,
    complete?: (payload: PayloadOf<Name>) => PayloadOf<Name>,
  ): (...payload: Input<PayloadOf<Name>>) => ActionObject<Name>
  makeBroadcast(address: BroadcastAddress): {
    broadcast(message: object): Promise<unknown>
    onBroadcastMessage(callback: (message: object) => void): Stop
  }
  makeCommands<const Name extends CommandName>(...names: Name[]): { [Each in Name]: Command<Each> }
  getAccessToken(): string | null
}

export type MakeAccessors = (blocks: Blocks) => object

/** Two questions are the same whatever the order of their fields. */
const keyOf = (question: unknown): string =>
  JSON.stringify(question, (_, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  ) ?? ''

interface LoadedAnswer {
  identifiers: object
  answer: Promise<unknown>
}

/** Whether they can mean the same record. Some changes name only a part of it, or nothing. */
const canBeSame = (one: object, other: object): boolean =>
  Object.entries(one).every(([key, value]) => !(key in other) || other[key as keyof typeof other] === value)

export function makeLoads(ask: Channel['ask'], page: string) {
  /** By resource, so that a change of one drops its answers at once. */
  const answers = new Map<string, Map<string, LoadedAnswer>>()
  /** Two pages that choose the same key don't end each other's loads. */
  const ownKey = (abortKey: string) => `${page} ${abortKey}`

  return {
    ownKey,
    /** What was answered under one token says nothing under another. */
    drop(resource: string, identifiers: object): void {
      if (resource === 'ACCESS_TOKEN') answers.clear()
      const known = answers.get(resource)
      for (const [key, loaded] of known ?? []) if (canBeSame(identifiers, loaded.identifiers)) known?.delete(key)
    },
    dropAll: (): void => answers.clear(),
    load(
      resource: string,
      name: string,
      identifiers: object,
      params: object | undefined,
      cache: Cache | undefined,
    ): Promise<unknown> {
      const { abortKey } = (params ?? {}) as { abortKey?: string | null }
      const request = () =>
        ask({
          type: 'loadRequest',
          resource,
          function: name,
          identifiers,
          params: abortKey ? { ...params, abortKey: ownKey(abortKey) } : params,
        })
      if (!cache) return request()
      const known = answers.get(resource) ?? new Map<string, LoadedAnswer>()
      answers.set(resource, known)
      const key = keyOf([name, identifiers, params])
      const present = known.get(key)?.answer
      if (present) return present
      const answer = request()
      known.set(key, { identifiers, answer })
      const forget = () => known.get(key)?.answer === answer && known.delete(key)
      answer.then(() => cache === 'short' && forget(), forget)
      return answer
    },
  }
}

export function makeBlocks({ ask }: Channel, events: StoreEventHub, loads: ReturnType<typeof makeLoads>): Blocks {
  const makeLoader =
    (name: string, resource: string, identifiers: object, cache?: Cache) =>
    (params?: object): Promise<unknown> =>
      loads.load(resource, name, identifiers, params, cache)

  return {
    makeLoader: makeLoader as Blocks['makeLoader'],
    makeLoaders: (resource, identifiers, names) =>
      Object.fromEntries(names.map(name => [name, makeLoader(name, resource, identifiers)])) as never,
    makeSubscribe:
      ({ resource, identifiers, transform }) =>
      callback =>
        events.subscribe(resource, identifiers, async event => {
          try {
            const value = await transform(event)
            if (value !== unconcerned) callback(value)
          } catch (error) {
            // What was archived, or whose user has signed out, has no value any more. Its screen goes by itself.
            if (['NOT_FOUND', 'UNAUTHENTICATED'].includes(TavrikError.from(error).key)) return
            console.error('Error in subscription handler:', { error, resource, identifiers })
          }
        }),
    makeActionBuilder:
      (identifiers, action, complete = payload => payload) =>
      (...[payload]) => ({ action, identifiers, payload: complete(payload as never) }),
    makeBroadcast: address => ({
      broadcast: message => ask({ type: 'broadcastRequest', ...address, message }),
      onBroadcastMessage: callback => events.onBroadcastMessage(address, callback),
    }),
    makeCommands: (...names) =>
      Object.fromEntries(
        names.map(name => [name, (params?: object) => ask({ type: 'commandRequest', function: name, params })]),
      ) as never,
    getAccessToken: events.getAccessToken,
  }
}
