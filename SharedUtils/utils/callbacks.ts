type Callback<Input> = (input: Input) => void

export interface CallbackSet<Input> {
  getSubscriptionCount(): number
  /** Adds the callback, once. Returns what removes it. */
  onChange(callback: Callback<Input>): () => void
  /** Calls everybody who was subscribed when the call began. Returns its input. */
  triggerChange(input: Input): Input
}

/**
 * Tells callbacks of changes, in the order in which they came. One that fails stops nobody. The hooks open and close
 * what feeds it.
 */
export function ChangeCallbackMixin<Input = void>(
  hooks: { onFirstSubscription?(): void; onLastSubscriptionRemoved?(): void } = {},
): CallbackSet<Input> {
  const callbacks = new Set<Callback<Input>>()
  return {
    getSubscriptionCount: () => callbacks.size,
    onChange(callback) {
      if (typeof callback !== 'function') {
        console.warn('TavrikChangeCallbackMixin: passed callback was not a function', callback)
        return () => {}
      }
      const isFirst = callbacks.size === 0
      callbacks.add(callback)
      if (isFirst) hooks.onFirstSubscription?.()
      return () => {
        if (callbacks.delete(callback) && callbacks.size === 0) hooks.onLastSubscriptionRemoved?.()
      }
    },
    triggerChange(input) {
      for (const callback of [...callbacks]) {
        try {
          callback(input)
        } catch (error) {
          console.error(error)
        }
      }
      return input
    },
  }
}
