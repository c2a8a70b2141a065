/** For a service that this page may lack: one that is still to come, or one of the shell in a test of the kit. */
import type { PendingServices } from './pending-names'
import { type Injector, Scope, ServicesContext } from './reactive/scope'
import type { Services } from './services'

type OptionalServices = Services & Omit<PendingServices, keyof Services>

/** Undefined where no module makes it. One that can't be made throws, as with `scope.service`. */
export function findService<Name extends keyof OptionalServices>(
  from: Scope | Injector,
  name: Name,
): OptionalServices[Name] | undefined {
  const injector = from instanceof Scope ? from.find(ServicesContext) : from
  return injector?.has(name) ? (injector.get(name as keyof Services) as OptionalServices[Name]) : undefined
}
