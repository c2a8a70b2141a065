import type { Scope, Stop } from '#client/core'

/** In milliseconds, after the last tick. */
const restOfTicking = 1500

/**
 * For the table's scroll container. Whoever ticks what is paid goes down the rows: what the filter leaves out by that stays
 * until they are done, or the next press would meet the row behind the one that is meant.
 */
export function holdTicked(scope: Scope, entries: { hold(uuid: string): Stop }) {
  const held = new Map<string, Stop>()
  let stopWaiting: Stop = () => {}
  function letGo(): void {
    for (const stop of held.values()) stop()
    held.clear()
  }
  scope.own(letGo)
  function tick({ target }: MouseEvent): void {
    const box = target instanceof HTMLInputElement && target.type === 'checkbox' ? target : undefined
    const uuid = box?.closest('[entry-uuid]')?.getAttribute('entry-uuid')
    if (!uuid) return
    if (!held.has(uuid)) held.set(uuid, entries.hold(uuid))
    stopWaiting()
    stopWaiting = scope.after(restOfTicking, letGo)
  }
  // Before the box hears of it.
  return (table: HTMLElement): Stop => scope.listen(table, 'click', tick, { capture: true })
}
