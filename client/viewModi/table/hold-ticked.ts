import type { Scope, Stop } from '#client/core'

/** In milliseconds, after the last tick. */
const restOfTicking = 1500

/**
 * Whoever ticks what is paid goes down the rows: what the filter leaves out by that stays
 * until they are done, or the next press would meet the row behind the one that is meant. So it would below a new entry:
 * `findLast` names the row that is to keep its place. `attach` is for the table's scroll container.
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
    const letGoOfIt = held.get(uuid) ?? entries.hold(uuid)
    // The last one comes last.
    held.delete(uuid)
    held.set(uuid, letGoOfIt)
    stopWaiting()
    stopWaiting = scope.after(restOfTicking, letGo)
  }
  return {
    findLast: () => [...held.keys()].at(-1),
    // Before the box hears of it.
    attach: (table: HTMLElement): Stop => scope.listen(table, 'click', tick, { capture: true }),
  }
}
