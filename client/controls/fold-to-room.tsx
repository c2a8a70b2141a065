import type { ComponentChild } from 'preact'
import { joinNames } from '#client/core'

/** How the kit draws them, in pixels. */
interface Look {
  weight: 400 | 500
  size: '--tav-size-body' | '--tav-size-small'
  /** What each is wider than its name, with the gap behind it. */
  around: number
}
export const looks = {
  chip: { weight: 500, size: '--tav-size-small', around: 20 },
  reference: { weight: 400, size: '--tav-size-body', around: 9 },
} as const satisfies Record<string, Look>

/** The last one that shows may be cut, down to some letters. */
const shortest = 34
/** Of a sign such as "+2", with the gap before it. */
const signWidth = 26

const widths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

function measure(name: string, { weight, size, around }: Look): number {
  const key = `${weight} ${name}`
  const known = widths.get(key)
  if (known !== undefined) return known
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return around
  const { fontFamily } = getComputedStyle(document.body)
  context.font = `${weight} ${getComputedStyle(document.documentElement).getPropertyValue(size)} ${fontFamily}`
  const width = context.measureText(name).width + around
  widths.set(key, width)
  return width
}

/** All if only the last one is cut. Asked for each cell that comes into sight, so it may not lay out anything. */
function countFitting(names: readonly string[], room: number, look: Look): number {
  let start = 0
  let fitting = 1
  for (const [index, name] of names.entries()) {
    const isLast = index === names.length - 1
    if (start + shortest + (isLast ? 0 : signWidth) <= room) fitting = index + 1
    start += measure(name, look)
  }
  return fitting
}

/**
 * Of what stands side by side in one line: as many as have room, and how many more there are. `count`: of all, where not
 * all are drawn.
 */
export function foldToRoom(
  drawn: readonly ComponentChild[],
  names: readonly string[],
  look: Look,
  room: number | undefined,
  count = names.length,
): readonly ComponentChild[] {
  const fitting = room && names.length > 1 ? countFitting(names, room, look) : count
  if (fitting >= count) return drawn
  return [
    ...drawn.slice(0, fitting),
    <span key="more" class="ui-meta tavrik-more" title={joinNames(names.slice(fitting))}>
      +{count - fitting}
    </span>,
    // On paper there is room for all.
    <span key="rest" class="tavrik-rest-on-paper">
      {drawn.slice(fitting)}
    </span>,
  ]
}
