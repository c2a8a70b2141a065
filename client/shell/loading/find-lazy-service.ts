import { findService, type Injector, type Scope, type Services } from '#client/core'

/**
 * For a service of an area above, which may load at its first use, or be missing in this build: undefined then.
 *
 *     const openLogic = findLazyService(scope, 'SubentriesLogic')
 *     const { canBeChild } = await openLogic()
 */
export const findLazyService = <Name extends keyof Services & string>(from: Scope | Injector, name: Name) =>
  findService(from, 'tavrikLazyLoad')?.find(name) as (() => Promise<Services[Name]>) | undefined
