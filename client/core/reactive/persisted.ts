/** A value that is still there after the page was loaded anew, and that all windows of this browser share. */
import { ObservableValue } from './observable'
import type { Scope } from './scope'
import { type ItemStorage, localItems } from './storage'

export interface PersistedOptions<T> {
  key: string
  /** What it is while nothing is stored. */
  value: T
  storage?: ItemStorage
}

/** Stored as `{"value": …}`. Nothing is written before the first change. */
export function persisted<T>(
  scope: Scope,
  { key, value, storage = localItems }: PersistedOptions<T>,
): ObservableValue<T> {
  if (key == null) throw new Error('PersistedObservableValue: Key is required')
  const read = (): T => {
    try {
      const record = JSON.parse(storage.getItem(key) ?? 'null')
      return record ? record.value : value
    } catch (error) {
      console.error(`Could not parse persisted value for ${key}.`, error)
      return value
    }
  }

  const value$ = ObservableValue.withOptions(read(), { distinctUntilChanged: true })
  let isFromOutside = false
  scope.own(
    value$.onChange(next => {
      if (!isFromOutside) storage.setItem(key, JSON.stringify({ value: next }))
    }),
  )
  const adopt = () => {
    isFromOutside = true
    value$.setValue(read())
    isFromOutside = false
  }
  if (storage.onChangeElsewhere) scope.own(storage.onChangeElsewhere(key, adopt))
  return value$
}
