/** What was removed and added between two texts, in pieces that a person can read. */

/** Text that stays, and what then changes: one of the two may be empty. */
export interface DiffPart {
  same: string
  removed: string
  added: string
}

/** Beyond that many single changes the search for the best way costs more than it tells. */
const maxChanges = 1000

export function diffTexts(before: string, after: string): DiffPart[] {
  const changes = changesBetween([...before], [...after]) ??
    changesBetween(wordsOf(before), wordsOf(after)) ?? [{ same: '', removed: before, added: after }]
  return withoutChance(changes).map(atWordEnds)
}

const wordsOf = (text: string): string[] => text.match(/\s+|\S+/g) ?? []

/**
 * The shortest way from one text to the other. A step takes a piece away or puts one in, and what is the same is passed
 * for free. Places lie on lines: on one line as many more pieces were taken away as put in. For each line `reach` holds
 * how far into the old text so many steps can lead.
 */
function changesBetween(old: readonly string[], young: readonly string[]): DiffPart[] | undefined {
  const limit = Math.min(old.length + young.length, maxChanges)
  const reach = new Int32Array(2 * limit + 3)
  const middle = limit + 1
  const rounds: Int32Array[] = []
  for (let steps = 0; steps <= limit; steps++) {
    rounds.push(reach.slice())
    for (let line = -steps; line <= steps; line += 2) {
      let place = startOn(line, reach, middle, steps).place
      while (place < old.length && place - line < young.length && old[place] === young[place - line]) place++
      reach[middle + line] = place
      if (place >= old.length && place - line >= young.length) return wayThrough(old, young, rounds, middle)
    }
  }
  return undefined
}

/** The best way onto a line: from the line above by putting a piece in, or from the one below by taking one away. */
function startOn(line: number, reach: Int32Array, middle: number, steps: number) {
  const below = reach[middle + line - 1] ?? 0
  const above = reach[middle + line + 1] ?? 0
  const isAdded = line === -steps || (line !== steps && below < above)
  return { isAdded, place: isAdded ? above : below + 1 }
}

/** Walks back from the end of both texts, and writes down what each step did. */
function wayThrough(
  old: readonly string[],
  young: readonly string[],
  rounds: readonly Int32Array[],
  middle: number,
): DiffPart[] {
  const changes: DiffPart[] = [{ same: '', removed: '', added: '' }]
  let [place, line] = [old.length, old.length - young.length]
  for (let steps = rounds.length - 1; steps >= 0; steps--) {
    const start = steps ? startOn(line, rounds[steps] as Int32Array, middle, steps) : { isAdded: false, place: 0 }
    const same = old.slice(start.place, place).join('')
    if (same) {
      ;(changes[0] as DiffPart).same = same
      changes.unshift({ same: '', removed: '', added: '' })
    }
    if (!steps) break
    const change = changes[0] as DiffPart
    if (start.isAdded) change.added = young[start.place - line - 1] + change.added
    else change.removed = old[start.place - 1] + change.removed
    place = start.isAdded ? start.place : start.place - 1
    line += start.isAdded ? 1 : -1
  }
  return changes
}

/**
 * Letters that two texts share by chance tear every changed word apart. Where less stays the same than changes on both
 * sides of it, it counts as changed too.
 */
function withoutChance(changes: readonly DiffPart[]): DiffPart[] {
  const sizeOf = ({ removed, added }: DiffPart) => Math.max(removed.length, added.length)
  const kept: DiffPart[] = []
  for (const change of changes.filter(change => change.same || sizeOf(change))) {
    kept.push(change)
    for (let last = kept.at(-1), before = kept.at(-2); last && before; last = kept.at(-1), before = kept.at(-2)) {
      if (last.same.length > Math.min(sizeOf(before), sizeOf(last))) break
      const joined = {
        same: before.same,
        removed: before.removed + last.same + last.removed,
        added: before.added + last.same + last.added,
      }
      kept.splice(-2, 2, joined)
    }
  }
  return kept
}

/**
 * "The [cat ]came", not "The c[at c]ame": what was only put in, or only taken away, slides to where words begin or end.
 */
function atWordEnds(change: DiffPart, index: number, changes: readonly DiffPart[]): DiffPart {
  const moved = change.removed ? 'removed' : 'added'
  const next = changes[index + 1]
  if (!next || !change[moved] || (change.removed && change.added)) return change
  let { same, [moved]: piece } = change
  const isAtEdge = () => /(^|\s)$/.test(same) || /^\s/.test(piece)
  while (!isAtEdge() && same.at(-1) === piece.at(-1)) {
    next.same = same.at(-1) + next.same
    piece = same.at(-1) + piece.slice(0, -1)
    same = same.slice(0, -1)
  }
  return { ...change, same, [moved]: piece }
}
