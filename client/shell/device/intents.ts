/** `TavrikMobileIntentService`: by its intents Android tells the app what somebody wants of it. */
import type { Needs, Stop } from '#client/core'
import type { DeviceIntent } from './device-shell'

export interface TavrikMobileIntentService {
  isSupported(): boolean
  registerListener(listener: (intent: DeviceIntent) => void): Stop
}
declare module '#client/core' {
  interface Services {
    TavrikMobileIntentService: TavrikMobileIntentService
  }
}

export function makeIntentService({ DeviceShell: shell }: Needs<'DeviceShell'>): TavrikMobileIntentService {
  const listeners = new Set<(intent: DeviceIntent) => void>()
  /** The shell hands over once what has started the app, so all listeners share one connection to it. */
  const received: DeviceIntent[] = []
  shell?.intents?.onIntent(intent => {
    received.push(intent)
    for (const listener of listeners) listener(intent)
  })
  return {
    isSupported: () => shell?.intents !== undefined,
    registerListener(listener) {
      listeners.add(listener)
      for (const intent of received) listener(intent)
      return () => void listeners.delete(listener)
    },
  }
}
