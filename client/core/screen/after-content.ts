/**
 * For what stands beside the screen or works in the background, such as chats and reminders: on a slow line its files
 * and answers would hold up what the user opened the page for.
 */
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { RouterContext } from '../router'
import { afterPaint } from './after-paint'

/** In milliseconds. Where nothing begins or ends to load for so long, and no file comes, the rest may never come. */
const maxSilenceMs = 5000
/** A part that begins anew again and again must not hold up the others for ever. */
const maxWaitMs = 30_000
const paceMs = 50

/** The parts of the page that show that they load. */
const loading = new Set<Scope>()
let lastChange = 0
const noteChange = () => {
  lastChange = performance.now()
}

/** How many have come. */
const countFiles = () => performance.getEntriesByType('resource').length

/** For as long as this scope lives. */
export function noteLoading(scope: Scope): void {
  loading.add(scope)
  noteChange()
  scope.own(() => {
    loading.delete(scope)
    noteChange()
  })
}

/** Runs `action` once the screen shows its content, or says that it can't. */
export function afterContent(outer: Scope, action: () => void): Stop {
  const scope = outer.child('giving way to content')
  const globals = scope.find(RouterContext)?.globals
  const from = performance.now()
  let files = countFiles()
  let lastFile = from
  function isGivenUp(): boolean {
    const now = performance.now()
    if (now - from > maxWaitMs) return true
    if (now - Math.max(lastFile, lastChange) <= maxSilenceMs) return false
    // On a slow line a screen can wait longer than that for its files alone.
    const filesBefore = files
    files = countFiles()
    lastFile = now
    return files === filesBefore
  }
  /** Of the last look, if all was there: a part that is there often brings the next one, such as a figure its chart. */
  let settled: number | undefined
  function look(): void {
    const isLoading = loading.size > 0 || Boolean(globals?.transition)
    if (isLoading ? isGivenUp() : settled === lastChange) {
      scope.end()
      action()
      return
    }
    settled = isLoading ? undefined : lastChange
    scope.after(paceMs, () => afterPaint(scope, look))
  }
  afterPaint(scope, look)
  return () => scope.end()
}
