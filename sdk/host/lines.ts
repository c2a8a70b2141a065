/**
 * How a page and the store of its origin find each other, and what they say besides requests, answers and events.
 *
 * Each page starts a thread for the store, but only one thread of an origin holds the lock and keeps the store. Pages
 * whose own thread holds it speak to it over their port. All others call on a channel that everybody hears, and get a
 * line.
 */
import type { FromStore, ToStore } from '#contract/store'
import { isGuestFrame } from '#shared/people/guest-frame'
import { createUUID } from '#shared/utils/random'
import type { StoreSettings } from '../interfaces'

/** The lock of the one thread that keeps the store, and the channel on which pages and store find each other. */
export const storeName: string = isGuestFrame() ? `tavrik-store ${createUUID()}` : 'tavrik-store'
/** Each page holds this lock for as long as it lives, so that the store notices when it went. */
export const pageLock = (page: string): string => `tavrik-page ${page}`
/** The channel between one store and one page. */
export const lineName = (store: string, page: string): string => `${storeName} ${store} ${page}`

export interface StoreIdentity {
  /** Another one with each store that takes over. */
  store: string
  /** Of the page that started it. */
  build: string
}

/** From a page to the thread that it started. */
export type ToThread =
  | { type: 'open'; page: string; build: string; settings: StoreSettings }
  | { type: 'takeOver' }
  /** The page listens here no longer. */
  | { type: 'leave'; page: string }
/**
 * From that thread: it runs, and another one keeps the store; or it keeps the store itself; or it ends, and a new one
 * is to come.
 */
export type StoreThreadMessage = { type: 'waiting' } | { type: 'spent' } | ({ type: 'here' } & StoreIdentity)

/** On the channel that everybody hears. */
export type StoreCall =
  /** From a new store: whoever has no line to it, call. */
  | { type: 'started'; store: string }
  | { type: 'page'; page: string }
  /** To that page: a line is open for it. */
  | ({ type: 'line'; page: string } & StoreIdentity)

/** Over a line, a port or a channel alike. */
export type ToLine = ToStore | { type: 'hello'; page: string } | { type: 'ping' } | { type: 'disconnect' }
/** `gone`: another store has taken over. */
export type FromLine = FromStore | { type: 'pong' } | { type: 'gone' }

/** A port of a worker, a worker's own scope, or a channel. */
export interface MessageLine {
  postMessage(message: unknown): void
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void
  start?(): void
  close?(): void
}
