import type { UIRouter } from '@uirouter/core'
import type { DeviceShell } from './device-shell'
import type { ApplicationEventBus } from './events/application-events'
import type { TavrikGlobalEventService } from './events/global-event-service'
import type { Logger } from './logger'
import type { Observable } from './reactive/observable'
import type { Injector } from './reactive/scope'
import type { ItemStorage } from './reactive/storage'

/**
 * Every service by name. Each area adds its own by `declare module '#client/core'`, always by that name:
 * the type checker takes additions under another one for another interface.
 */
export interface Services {
  ApplicationEventBus: ApplicationEventBus
  /**
   * There in the phone app only. The start provides it before any module is added, since services keep what they were
   * made with.
   */
  DeviceShell: DeviceShell | undefined
  /** For looking a service up late, such as one that needs this one too. */
  Injector: Injector
  LocalStorageService: ItemStorage
  Logger: Logger
  SessionStorageService: ItemStorage
  TavrikGlobalEventService: TavrikGlobalEventService
  /** Provided by the start. */
  TavrikRouter: UIRouter
  mobileAppIsPaused$: Observable<boolean>
}
