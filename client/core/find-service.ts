/** For a service that this page may lack: one of an area above, or of the shell in a test of the kit. */
import { type Injector, Scope, ServicesContext } from './reactive/scope'
import type { Services } from './services'

/** Undefined where no module makes it. One that can't be made throws, as with `scope.service`. */
export function findService<Name extends keyof Services>(
  from: Scope | Injector,
  name: Name,
): Services[Name] | undefined {
  const injector = from instanceof Scope ? from.find(ServicesContext) : from
  return injector?.has(name) ? injector.get(name) : undefined
}
