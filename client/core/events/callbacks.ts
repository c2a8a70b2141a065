/** Callbacks that hear of something together: in the order of subscription, and one that fails stops nobody else. */
import type { Stop } from '../reactive/observable'

export interface CallbackSet<T> {
  onChange(callback: (input: T) => void): Stop
  /** Calls those who are in the set now; whoever comes or goes meanwhile changes nothing in this round. */
  triggerChange(input: T): T
  getSubscriptionCount(): number
}

interface Hooks {
  onFirstSubscription?: () => void
  onLastSubscriptionRemoved?: () => void
}

export function TavrikChangeCallbackMixin<T = void>({ onFirstSubscription, onLastSubscriptionRemoved }: Hooks = {}): CallbackSet<T> {
  const callbacks = new Set<(input: T) => void>()
  return {
    onChange(callback) {
      callbacks.add(callback)
      if (callbacks.size === 1) onFirstSubscription?.()
      return () => {
        if (callbacks.delete(callback) && callbacks.size === 0) onLastSubscriptionRemoved?.()
      }
    },
    triggerChange(input) {
      for (const callback of [...callbacks]) {
        try {
          callback(input)
        } catch (error) {
          console.error('Uncaught error in callback', error)
        }
      }
      return input
    },
    getSubscriptionCount: () => callbacks.size,
  }
}
