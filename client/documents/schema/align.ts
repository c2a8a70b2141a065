/** Finds which letters and markers of the shared text go on in what the editor shows now. Their order never changes. */
import type { StepMap } from '@tiptap/pm/transform'

/** A letter, something else among the words, or the marker before a line. */
export interface Part {
  /** In the editor. The marker before words has none: it belongs to them. */
  place: number | null
  letter: string
  /** Of a marker: only another one of the same kind can go on as it. */
  marker?: string
}

/** Where this place is now, if what stood behind it still does. */
export function followPlace(place: number, maps: readonly StepMap[]): number | null {
  let at = place
  for (const map of maps) {
    let shift: number | null = 0
    map.forEach((start, end, _, newEnd) => {
      if (at >= end) shift = newEnd - end
      else if (at >= start) shift = null
    })
    if (shift === null) return null
    at += shift
  }
  return at
}

/** Answers for each of the new ones with the number of the old one, or with -1. `old`: with their places now. */
export function align(old: readonly Part[], next: readonly Part[]): number[] {
  const byPlace = new Map(old.flatMap(({ place }, index) => (place === null ? [] : [[place, index] as const])))
  const found = next.map(({ place }) => (place === null ? -1 : (byPlace.get(place) ?? -1)))

  /** What lies between two that are known. */
  function eachGap(match: (olds: number[], news: number[]) => void): void {
    let [start, oldStart] = [0, 0]
    for (let index = 0; index <= next.length; index++) {
      const known = index < next.length ? (found[index] as number) : old.length
      if (known < 0) continue
      if (index > start && known > oldStart) match(range(oldStart, known), range(start, index))
      start = index + 1
      oldStart = known + 1
    }
  }
  const isLetter = (part: Part | undefined) => Boolean(part?.letter)
  // Some commands write a line anew, and browsers whole words.
  eachGap((olds, news) => {
    const gone = olds.filter(index => isLetter(old[index]))
    const made = news.filter(index => isLetter(next[index]))
    const isSame = (one?: number, other?: number) =>
      one !== undefined && other !== undefined && old[one]?.letter === next[other]?.letter
    while (isSame(gone[0], made[0])) found[made.shift() as number] = gone.shift() as number
    while (isSame(gone.at(-1), made.at(-1))) found[made.pop() as number] = gone.pop() as number
  })
  // A marker belongs to the words behind it, so the last ones first.
  eachGap((olds, news) => {
    let rest = olds.filter(index => old[index]?.marker)
    // Of several lines whose words are gone none is the empty one that stays: what others write there is not to join theirs.
    if (rest.length > 1 && olds.at(-1) !== rest.at(-1) && !news.some(index => isLetter(next[index]))) return
    for (const index of news.toReversed()) {
      const { marker } = next[index] as Part
      const at = marker ? rest.findLastIndex(each => old[each]?.marker === marker) : -1
      if (at < 0) continue
      found[index] = rest[at] as number
      rest = rest.slice(0, at)
    }
  })
  return found
}

const range = (start: number, end: number) => Array.from({ length: end - start }, (_, index) => start + index)
