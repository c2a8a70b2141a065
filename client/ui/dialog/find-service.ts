import type { Injector, Services } from '#client/core'

/** For what the shell offers: the kit works without it too, as in tests. */
export function findService<Name extends keyof Services>(injector: Injector, name: Name): Services[Name] | undefined {
  try {
    return injector.get(name)
  } catch {
    return undefined
  }
}
