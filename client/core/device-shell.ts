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
