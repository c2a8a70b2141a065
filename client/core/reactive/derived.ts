/** Values that are worked out from others: at once, or by something that takes its time. */
import { computed } from '@preact/signals-core'
import { TavrikError } from '#shared/errors/errors'
import { retryWhenConnected } from '../loading/retry-when-connected'
import {
  type Arguments,
  nextBox,
  type Observable,
  ObservableBase,
  type ObservableOptions,
  ObservableValue,
  type SignalBox,
  type Sources,
  valuesOf,
} from './observable'
import type { Scope } from './scope'

/** Worked out when it is read and a source has changed: unread, it rests and keeps nothing alive. */
export class Derived<T> extends ObservableBase<T> {
  #box

  constructor(scope: Scope, compute: () => T, options: ObservableOptions<T> = {}) {
    super()
    let held: SignalBox<T> | undefined
    this.#box = computed(() => {
      if (scope.isEnded) return held
      try {
        held = nextBox(held, compute(), options)
      } catch (error) {
        console.error('Error in ComputedObservableValue', error)
      }
      return held
    })
    this.#box.peek()
  }

  override getValue(): T {
    return this.#box.value?.value as T
  }
}

/**
 * Keeps the answer to the last question only: a slow earlier one that arrives after it is dropped. What got lost is asked
 * for again, and meanwhile the value stays.
 */
export function derivedLater<T, const S extends Sources>(
  scope: Scope,
  sources: S,
  compute: (...values: Arguments<S>) => T | Promise<T>,
  initial: T,
  options: ObservableOptions<T> = {},
): Observable<T> {
  const value$ = ObservableValue.withOptions(initial, options)
  let last = 0
  let failures: readonly TavrikError[] | undefined
  const ask = (...values: Arguments<S>) => {
    if (scope.isEnded) return
    const question = ++last
    Promise.resolve(compute(...values)).then(
      value => {
        if (question !== last || scope.isEnded) return
        if (failures) failures = []
        value$.setValue(value)
      },
      error => {
        if (!(error instanceof TavrikError)) console.error('Error in AsyncComputedObservableValue', error)
        if (question !== last || scope.isEnded) return
        // There may be thousands of these, of which hardly any fails.
        if (!failures) retryWhenConnected(scope, () => failures ?? [], askAgain)
        failures = [TavrikError.from(error)]
      },
    )
  }
  const askAgain = () => ask(...valuesOf(sources))
  scope.own(ObservableValue.stream(sources, ask))
  return value$.readOnly()
}
