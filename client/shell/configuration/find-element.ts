import type { FunctionComponent } from 'preact'
import { findService, type Injector, type Scope } from '#client/core'
import type { ElementName, PropsOf } from './elements'

/**
 * For a component of an area above, which this build may lack: undefined then. `<DynamicComponent>` shows one without
 * asking; this is for whoever has to know before, such as whether a tab is offered.
 */
export const findElement = <Name extends ElementName>(from: Scope | Injector, name: Name) =>
  findService(from, 'Elements')?.get(name) as (() => Promise<FunctionComponent<PropsOf<Name>>>) | undefined
