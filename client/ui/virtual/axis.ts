/**
 * The arithmetic of one axis of a virtually scrolled area: where each row lies, and which rows a window shows.
 * Columns are rows on the other axis. Sizes are pixels, with fractions; indexes count from 0.
 */

/** For thousands of rows that are all as high as each other but for a few: by rising index. */
export interface FewSizes {
  indexes: readonly number[]
  sizes: readonly number[]
}
/** By index. What is missing in there, such as rows that are not loaded yet, has the default size. */
export type Sizes = readonly (number | null | undefined)[] | FewSizes

export interface AxisSizes {
  count: number
  /** Of every row without a size of its own. Absent on an axis that nobody scrolls. */
  defaultSize: number | undefined
  sizes: Sizes | null | undefined
}

export interface RowRange {
  /** 0 or less when nothing fits. */
  total: number
  firstIndex: number
  lastIndex: number
}
/** The indexes can run on past the last row: so callers notice that there is room for more. */
export interface VisibleRanges {
  completelyVisible: RowRange
  partiallyVisible: RowRange
}

export interface Axis {
  readonly count: number
  readonly total: number
  sizeAt(index: number): number
  /** The sizes of the rows from `from` up to, but not including, `to`. */
  sum(from: number, to: number): number
  /** The row at this distance from the start; null before the first and behind the last. */
  indexAt(offset: number): number | null
  visible(scrollOffset: number, viewportSize: number): VisibleRanges
}

export const makeAxis = (sizes: AxisSizes): Axis =>
  sizes.sizes ? makeMixedAxis(sizes, sizes.sizes) : makeUniformAxis(sizes)

const rangeOf = (firstIndex: number, lastIndex: number): RowRange => ({
  total: lastIndex - firstIndex + 1,
  firstIndex,
  lastIndex,
})

function uniformlyVisible(size: number, scrollOffset: number, viewportSize: number): VisibleRanges {
  const end = scrollOffset + viewportSize
  return {
    completelyVisible: rangeOf(Math.ceil(scrollOffset / size), Math.floor(end / size) - 1),
    partiallyVisible: rangeOf(Math.floor(scrollOffset / size), Math.ceil(end / size) - 1),
  }
}

function makeUniformAxis({ count, defaultSize = Number.NaN }: AxisSizes): Axis {
  return {
    count,
    total: count * defaultSize,
    sizeAt: () => defaultSize,
    sum: (from, to) => Math.max(to - from, 0) * defaultSize,
    indexAt(offset) {
      const index = Math.floor(offset / defaultSize)
      return index >= 0 && index < count ? index : null
    },
    visible: (scrollOffset, viewportSize) => uniformlyVisible(defaultSize, scrollOffset, viewportSize),
  }
}

interface Starts {
  sizeAt(index: number): number
  startOf(index: number): number
}

/** Costs nothing for the rows between the others, however many they are. */
function startsOfFew(defaultSize: number, { indexes, sizes }: FewSizes): Starts {
  /** What the others before each of them add to the default sizes. */
  const added = [0]
  for (const [place, size] of sizes.entries()) added.push((added[place] as number) + size - defaultSize)
  const countBefore = (index: number) => {
    let [low, high] = [0, indexes.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((indexes[middle] as number) < index) low = middle + 1
      else high = middle
    }
    return low
  }
  return {
    startOf: index => index * defaultSize + (added[countBefore(index)] as number),
    sizeAt(index) {
      const place = countBefore(index)
      return indexes[place] === index ? (sizes[place] as number) : defaultSize
    },
  }
}

function startsOfAll(count: number, defaultSize: number, sizes: readonly (number | null | undefined)[]): Starts {
  const sizeAt = (index: number) => {
    const size = sizes[index]
    return typeof size === 'number' && size ? size : defaultSize
  }
  // Where each row begins. Added up once, so that scrolling costs the same at both ends of a long list.
  const known = Math.max(count, sizes.length)
  const starts = new Float64Array(known + 1)
  for (let index = 0; index < known; index++) starts[index + 1] = (starts[index] as number) + sizeAt(index)
  const startOf = (index: number) =>
    index <= known ? (starts[index] as number) : (starts[known] as number) + (index - known) * defaultSize
  return { sizeAt, startOf }
}

function makeMixedAxis({ count, defaultSize = Number.NaN }: AxisSizes, sizes: Sizes): Axis {
  const isFew = 'indexes' in sizes
  const { sizeAt, startOf } = isFew ? startsOfFew(defaultSize, sizes) : startsOfAll(count, defaultSize, sizes)

  /** The first row, from `from` on, that begins at `offset` or behind it; `count` when none does. */
  const firstFrom = (from: number, isBefore: (start: number) => boolean) => {
    let [low, high] = [from, count]
    while (low < high) {
      const middle = (low + high) >> 1
      if (isBefore(startOf(middle))) low = middle + 1
      else high = middle
    }
    return low
  }

  return {
    count,
    total: startOf(count),
    sizeAt,
    sum: (from, to) => (to > from ? startOf(to) - startOf(from) : 0),
    indexAt(offset) {
      const next = firstFrom(0, start => start <= offset)
      return next > 0 && startOf(count) > offset ? next - 1 : null
    },

    // Not the uniform rule with other sizes: what reaches the far edge counts as completely visible, and the row behind
    // it as partially visible. Views rely on that row being there when rows grow while they are measured.
    visible(scrollOffset, viewportSize) {
      const { completelyVisible, partiallyVisible } = uniformlyVisible(defaultSize, scrollOffset, viewportSize)
      let [firstCompletely, lastCompletely] = [completelyVisible.firstIndex, completelyVisible.lastIndex]
      let [firstPartially, lastPartially] = [0, partiallyVisible.lastIndex]
      const start = firstFrom(0, offset => offset < scrollOffset)
      if (start > 0) {
        firstPartially = start - 1
        firstCompletely = startOf(start) >= scrollOffset ? start : start - 1
      }
      const end = firstFrom(start, offset => offset - scrollOffset < viewportSize)
      if (end > start) {
        lastCompletely = end - 1
        lastPartially = startOf(end) - scrollOffset >= viewportSize ? end : end - 1
      }
      return {
        completelyVisible: rangeOf(firstCompletely, lastCompletely),
        partiallyVisible: rangeOf(firstPartially, lastPartially),
      }
    },
  }
}

export interface RenderedOptions {
  /** How many are rendered beyond each edge. */
  preRender: number
  /** The range is widened to multiples of this, so that it changes less often. */
  chunkSize: number
  /** Up to here rows that were rendered once stay rendered. */
  cleanUpThreshold: number | undefined
}

/** Which rows are rendered. `previousLast` is the end of the range before, where there was one. */
export function renderedRange(
  { partiallyVisible }: VisibleRanges,
  count: number,
  options: RenderedOptions,
  previousLast: number | undefined,
): RowRange {
  const { preRender, chunkSize, cleanUpThreshold } = options
  let first = partiallyVisible.firstIndex - preRender
  let last = partiallyVisible.lastIndex + preRender
  first -= first % chunkSize
  last += chunkSize - (last % chunkSize)
  if (cleanUpThreshold !== undefined) {
    first = Math.min(first, Math.max(0, last - cleanUpThreshold))
    if (previousLast !== undefined) last = Math.max(last, Math.min(previousLast, cleanUpThreshold))
  }
  return rangeOf(Math.max(first, 0), Math.min(last, count - 1))
}

export interface ScrollIntoViewOptions {
  frozenBefore: number
  frozenAfter: number
  padding: number
  /** Stays where it is when the row is in view already. */
  minimalMovement: boolean
}

/** Where to scroll so that a row is in view. It may lie outside of what can be scrolled to. */
export function offsetToBeInViewport(
  axis: Axis,
  index: number,
  scrollOffset: number,
  viewportSize: number,
  inView: ScrollIntoViewOptions,
): number {
  const { frozenBefore, frozenAfter, padding, minimalMovement } = inView
  const atStart = axis.sum(frozenBefore, index) - padding
  if (!minimalMovement || scrollOffset > atStart) return atStart
  const atEnd =
    axis.sum(0, index) + axis.sizeAt(index) + padding - viewportSize + axis.sum(axis.count - frozenAfter, axis.count)
  // What is larger than its room shows its start.
  return Math.min(Math.max(scrollOffset, atEnd), atStart)
}
