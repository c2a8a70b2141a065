import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { ObservableValue } from '../reactive/observable'

/** What the store tells of its connection, and a way to tell it. A lost request is asked again at each check. */
export function fakeConnection() {
  const checks = ChangeCallbackMixin<{ onLine: boolean }>()
  return {
    connected: { isOnline$: ObservableValue(true), onConnectionChanged: checks.onChange },
    checkConnection: (onLine = true) => checks.triggerChange({ onLine }),
  }
}
