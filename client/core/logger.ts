/**
 * `Logger`: messages for the console, and for whoever looks for a fault on a device without one.
 * In debug mode the last messages stay on the device.
 */
import { isPlainObject } from 'es-toolkit'
import type { Needs } from './module'
import { type Observable, peek } from './reactive/observable'
import { Scope } from './reactive/scope'

export interface LogEntry {
  /** Milliseconds since 1970. */
  timestamp: number
  text: string
  type: 'error' | 'warning' | 'debug'
}

export interface Logger {
  error(...given: unknown[]): void
  warn(...given: unknown[]): void
  /** Not printed in production. */
  debug(...given: unknown[]): void
  readonly debugLogsEnabled$: Observable<boolean>
  readonly debugLogs$: Observable<readonly LogEntry[]>
  toggleDebugLogsEnabled(): void
}

const keptMessages = 100

export function makeLogger({ globals }: Needs<'globals'>): Logger {
  const scope = new Scope('Logger')
  const isEnabled$ = scope.PersistedObservableValue({ key: 'tavrik-debug-mode-enabled', value: false })
  const entries$ = scope.PersistedObservableValue<readonly LogEntry[]>({ key: 'tavrik-debug-logs', value: [] })

  const keep = (type: LogEntry['type'], given: readonly unknown[]) => {
    if (!peek(isEnabled$)) return
    const entry = { timestamp: Date.now(), text: given.map(write).join(' '), type }
    entries$.setValue([...peek(entries$), entry].slice(-keptMessages))
  }

  return {
    error(...given) {
      keep('error', given)
      console.error(...given)
    },
    warn(...given) {
      keep('warning', given)
      console.warn(...given)
    },
    debug(...given) {
      keep('debug', given)
      if (globals.environment !== 'production') console.debug(...given)
    },
    debugLogsEnabled$: isEnabled$.readOnly(),
    debugLogs$: entries$.readOnly(),
    toggleDebugLogsEnabled: () => isEnabled$.setValue(!peek(isEnabled$)),
  }
}

/** What stays on the device can be read by whoever has it in hand. */
const secrets = /password|token|secret|captcha/i

function write(thing: unknown): string {
  // The second line of a stack names the place where the error was thrown.
  if (thing instanceof Error) return `"${thing.message}" ${thing.stack?.split('\n')[1]?.trim() ?? ''}`
  if (!isPlainObject(thing) && !Array.isArray(thing)) return String(thing)
  try {
    return JSON.stringify(thing, (name, value) => (secrets.test(name) ? '[hidden]' : value))
  } catch {
    return '[an object that refers to itself]'
  }
}
