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

/** How many of these labels fit into one line. Asked for each cell that comes into sight, so it may not lay out anything. */
export function countFitting(names: readonly string[], room: number): number {
  let end = -gap
  let fitting = 0
  for (const name of names) {
    if (end + gap + shortest + gap + signWidth <= room) fitting += 1
    end += gap + measure(name)
  }
  return end <= room + gap ? names.length : Math.max(fitting, 1)
}
