/**
 * For what stands beside the screen or works in the background, such as chats and reminders: on a slow line its files
 * and answers would hold up what the user opened the page for.
 */
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { RouterContext } from '../router'
import { afterPaint } from './after-paint'

/** In milliseconds. Content that takes longer may never come. */
const maxWaitMs = 5000
const paceMs = 50

/** The parts of the page that show that they load. */
const loading = new Set<Scope>()

/** For as long as this scope lives. */
export function noteLoading(scope: Scope): void {
  loading.add(scope)
  scope.own(() => loading.delete(scope))
}

/** Runs `action` once the screen shows its content, or says that it can't. */
export function afterContent(outer: Scope, action: () => void): Stop {
  const scope = outer.child('giving way to content')
  const globals = scope.find(RouterContext)?.globals
  function run(): void {
    scope.end()
    action()
  }
  const look = () =>
    afterPaint(scope, () => (loading.size || globals?.transition ? void scope.after(paceMs, look) : run()))
  look()
  scope.after(maxWaitMs, run)
  return () => scope.end()
}
