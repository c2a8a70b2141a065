/**
 * Who holds the keyboard: a stack of those who asked for it, the newest on top.
 *
 * Delivers no events. Whoever listens for keys, copying or pasting asks `hasKeyListenerAccess` first and acts only on a
 * yes. An event that the top one has no use for goes to those below, as a list gets the arrows that a search field
 * above it declines.
 */

import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import type { Stop } from '../reactive/observable'

export interface KeyListener {
  readonly identifier: string
  accepts(event: Event): unknown
}

export function makeKeyAccess() {
  let stack: readonly KeyListener[] = []
  const changes = ChangeCallbackMixin()
  let waiting: (() => void)[] = []
  const without = (identifier: string) => stack.filter(listener => listener.identifier !== identifier)

  function change(next: readonly KeyListener[]): void {
    stack = next
    changes.triggerChange()
  }

  function remove(identifier: string): void {
    const rest = without(identifier)
    if (rest.length < stack.length) change(rest)
  }

  function afterPresentEvent(apply: () => void): void {
    waiting.push(apply)
    setTimeout(settle)
  }
  /** Call it when the next key goes down: a busy page gets the keys of a fast typist before any timer. */
  function settle(): void {
    const settled = waiting
    waiting = []
    for (const apply of settled) apply()
  }

  /** Looks from this place of the stack downwards. */
  function getHandlerForEventFrom(index: number, event: Event): KeyListener | null {
    if (!stack[index]) return null
    return stack.slice(0, index + 1).findLast(listener => listener.accepts(event)) ?? null
  }

  /** Without an event it is the top one, whatever that would accept. */
  function getHandlerForEvent(event?: Event): KeyListener | null {
    return event ? getHandlerForEventFrom(stack.length - 1, event) : (stack.at(-1) ?? null)
  }

  function releaseExclusiveKeyListenerAccess(identifier: string, { useTimeout = true } = {}): void {
    if (useTimeout) afterPresentEvent(() => remove(identifier))
    else remove(identifier)
  }

  return {
    /**
     * Puts the caller on top; asking again moves it there, with the newest `accepts`. Takes effect after the present
     * event, so that the key press that opens a dialog does not reach the dialog too.
     */
    requestExclusiveKeyListenerAccess(identifier: string, accepts: KeyListener['accepts'] = () => true): Stop {
      afterPresentEvent(() => change([...without(identifier), { identifier, accepts }]))
      return () => releaseExclusiveKeyListenerAccess(identifier)
    },
    releaseExclusiveKeyListenerAccess,
    settle,
    getHandlerForEvent,
    getHandlerForEventFrom,
    hasKeyListenerAccess: (identifier: string, event?: Event): boolean =>
      getHandlerForEvent(event)?.identifier === identifier,
    isExclusiveKeyListenerAccessRequested: (): boolean => stack.length > 0,
    onExclusiveKeyListenerAccessChanged: changes.onChange,
    triggerExclusiveKeyListenerAccessChanged: (): void => changes.triggerChange(),
  }
}
