/** What one part of the page tells all others, whoever they are. Nobody is obliged to listen. */

import { untracked } from '@preact/signals-core'
import { type CallbackSet, ChangeCallbackMixin } from '#shared/utils/callbacks'
import type { Stop } from '../reactive/observable'

/** Every event with its arguments; each area adds its own by declaration merging. */
export interface ApplicationEvents {
  /** The window or the room for the content has another size. Without an event somebody asked for it to be measured. */
  'tavrik-resize': [event: Event | null]
}
export type ApplicationEventName = keyof ApplicationEvents

export interface ApplicationEventBus {
  /** Listeners are called before this returns, in the order in which they came. */
  emit<Name extends ApplicationEventName>(name: Name, ...given: ApplicationEvents[Name]): void
  on<Name extends ApplicationEventName>(name: Name, listener: (...given: ApplicationEvents[Name]) => void): Stop
}

export function makeApplicationEventBus(): ApplicationEventBus {
  const listeners = new Map<string, CallbackSet<never>>()
  return {
    // Whoever tells this from within an effect does not depend on what others read when they hear it.
    emit: (name, ...given) => untracked(() => void listeners.get(name)?.triggerChange(given as never)),
    on(name, listener) {
      const those =
        listeners.get(name) ?? ChangeCallbackMixin<never>({ onLastSubscriptionRemoved: () => listeners.delete(name) })
      listeners.set(name, those)
      return those.onChange(given => listener(...given))
    },
  }
}
