import { findService, type Injector, type PendingServices, type Scope, type Services } from '#client/core'

type Optional = Services & Omit<PendingServices, keyof Services>

/**
 * For a service of an area above, which may load at its first use, or be missing in this build: undefined then.
 *
 *     const openLogic = findLazyService(scope, 'SubentriesLogic')
 *     const { canBeChild } = await openLogic()
 */
export const findLazyService = <Name extends keyof Optional & string>(from: Scope | Injector, name: Name) =>
  findService(from, 'tavrikLazyLoad')?.find(name) as (() => Promise<Optional[Name]>) | undefined
