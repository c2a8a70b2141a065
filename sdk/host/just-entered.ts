/** By store: when somebody signed in last. The page that opens with a token asks who that is a moment later. */
import type { Collaborators } from '../interfaces'

/** In milliseconds. */
const moment = 5000
interface Entrance {
  at: number
  isAskedFor: boolean
}
const entrances = new WeakMap<Collaborators['inMemoryDb'], Entrance>()

type Store = Pick<Collaborators, 'inMemoryDb'>

export const noteEntrance = ({ inMemoryDb }: Store): void =>
  void entrances.set(inMemoryDb, { at: Date.now(), isAskedFor: false })
function findRecent({ inMemoryDb }: Store): Entrance | undefined {
  const entrance = entrances.get(inMemoryDb)
  return entrance && Date.now() - entrance.at < moment ? entrance : undefined
}
/** Once for each: whoever asks again wants to know more. */
export function hasJustEntered(store: Store): boolean {
  const entrance = findRecent(store)
  if (!entrance || entrance.isAskedFor) return false
  entrance.isAskedFor = true
  return true
}
/**
 * For what is asked again because nobody listened between the first answers and the socket: just after an entrance these
 * are new, and the first screen goes first.
 */
export async function afterEntrance(store: Store & Pick<Collaborators, 'afterHeadStart'>): Promise<void> {
  if (findRecent(store)) await store.afterHeadStart()
}
