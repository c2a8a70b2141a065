/** By store: when somebody signed in last. The page that opens with a token asks who that is a moment later. */
import type { Collaborators } from '../interfaces'

/** In milliseconds. */
const moment = 5000
const entrances = new WeakMap<Collaborators, number>()

export const noteEntrance = (store: Collaborators): void => void entrances.set(store, Date.now())
/** Once for each: whoever asks again wants to know more. */
export function hasJustEntered(store: Collaborators): boolean {
  const enteredAt = entrances.get(store) ?? 0
  entrances.delete(store)
  return Date.now() - enteredAt < moment
}
