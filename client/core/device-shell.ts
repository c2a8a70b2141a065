/**
 * The phone app around the page, as far as the core needs it: in a browser there is none.
 * Whoever speaks to more of the device adds it to this interface.
 */
import type { Observable, Stop } from './reactive/observable'

export interface DeviceShell {
  readonly platform: 'android' | 'ios'
  /** True while the app lies in the background. */
  readonly isPaused$: Observable<boolean>
  onBackButton(listener: (event: Event) => void): Stop
  exitApp(): void
}

declare module './reactive/scope' {
  interface Services {
    /** Provided by the start before any module is added, since services keep what they were made with. */
    DeviceShell: DeviceShell | undefined
    mobileAppIsPaused$: Observable<boolean>
  }
}
