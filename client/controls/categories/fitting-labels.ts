const padding = 14
const gap = 6
/** The last one that shows may be cut, down to some letters. */
const shortest = 34
/** Of a sign such as "+2". */
const signWidth = 20

const widths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

function measure(name: string): number {
  if (context === undefined) {
    context = document.createElement('canvas').getContext('2d')
    const { fontFamily } = getComputedStyle(document.body)
    const size = getComputedStyle(document.documentElement).getPropertyValue('--tav-size-small')
    if (context) context.font = `500 ${size} ${fontFamily}`
  }
  const known = widths.get(name)
  if (known !== undefined) return known
  const width = (context?.measureText(name).width ?? 0) + padding
  widths.set(name, width)
  return width
}

/**
 * How many of these labels fit into one line: all if only the last one is cut. Asked for each cell that comes into sight,
 * so it may not lay out anything.
 */
export function countFitting(names: readonly string[], room: number): number {
  let start = 0
  let fitting = 0
  for (const [index, name] of names.entries()) {
    const isLast = index === names.length - 1
    if (start + shortest + (isLast ? 0 : gap + signWidth) <= room) fitting = index + 1
    start += measure(name) + gap
  }
  return Math.max(fitting, 1)
}
