/**
 * What an undo leaves as somebody else has made it: a merge says so where it decides that, and whoever carries out the
 * change hears of it, however deep that lies.
 *
 * Only for work that waits for nothing in between: the notes belong to the thread.
 */

/** An entry, or the name of something else. Nothing: the record that the change is about. */
export type LeftAlone = { listId: number; uuid: string } | string | undefined

let notes: LeftAlone[] | undefined

export const noteLeftAlone = (left?: LeftAlone): void => void notes?.push(left)

export function hearLeftAlone<T>(work: () => T): { result: T; left: readonly LeftAlone[] } {
  const around = notes
  const own: LeftAlone[] = []
  notes = own
  try {
    return { result: work(), left: own }
  } finally {
    notes = around
  }
}
