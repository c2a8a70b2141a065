import { ObservableValue, peek } from '#client/core'

/**
 * Makes a record that is changed in place followable: a render that reads one of its fields runs again when any of them
 * is set. Arrays in it are replaced, never changed.
 */
export function live<T extends object>(record: T): T {
  const version$ = ObservableValue(0)
  return new Proxy(record, {
    get(target, key, receiver) {
      version$.getValue()
      return Reflect.get(target, key, receiver)
    },
    set(target, key, value) {
      if (Object.hasOwn(target, key) && Object.is(Reflect.get(target, key), value)) return true
      Reflect.set(target, key, value)
      version$.setValue(peek(version$) + 1)
      return true
    },
  })
}
