/**
 * What was typed into one block since its last step, so that undo takes back words before it takes back steps.
 * The browser's own history can't be used: one field serves all blocks.
 */
export interface TypedText {
  text: string
  start: number
  end: number
}

/** In milliseconds: whoever pauses that long begins a new change. */
const pause = 1000
const maxKept = 200

export function makeTextHistory(now: () => number = () => performance.now()) {
  let done: TypedText[] = []
  let undone: TypedText[] = []
  let current: TypedText = { text: '', start: 0, end: 0 }
  let changedAt = Number.NEGATIVE_INFINITY
  let wasDeleting = false

  /** Words typed in one go are one change, and so is what is deleted after them. */
  const isSameChange = (next: TypedText) => {
    const isDeleting = next.text.length < current.text.length
    const endsWord = /\s$/.test(current.text.slice(0, current.start)) && !/\s$/.test(next.text.slice(0, next.start))
    const isOneLetter = Math.abs(next.text.length - current.text.length) === 1
    return isOneLetter && isDeleting === wasDeleting && !endsWord && now() - changedAt < pause
  }
  function move(from: TypedText[], to: TypedText[]): TypedText | undefined {
    const target = from.pop()
    if (!target) return undefined
    to.push(current)
    current = target
    changedAt = Number.NEGATIVE_INFINITY
    return target
  }

  return {
    /** A text that nobody can take back here. */
    begin(writing: TypedText): void {
      done = []
      undone = []
      current = writing
      changedAt = Number.NEGATIVE_INFINITY
    },
    note(next: TypedText): void {
      if (next.text === current.text) {
        current = next
        return
      }
      if (!done.length || !isSameChange(next)) done = [...done, current].slice(-maxKept)
      wasDeleting = next.text.length < current.text.length
      undone = []
      current = next
      changedAt = now()
    },
    undo: () => move(done, undone),
    redo: () => move(undone, done),
  }
}
