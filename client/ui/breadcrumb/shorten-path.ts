import { lengthOf } from '../confirm/length-of'

export interface PathEntry {
  key: string
  title: string
  /** Stored icon classes. */
  iconClassNames?: string
  classNames?: string
  onClick: (event: MouseEvent) => void
}

/** In pixels. Estimated from the title, so that a path is never drawn twice. */
const widthOf = ({ title, iconClassNames }: PathEntry): number => 8 * lengthOf(title) + 16 + (iconClassNames ? 20 : 0)

/** The first entry and as many of the last ones as fit. Those between them are hidden. */
export function shortenPath(
  path: readonly PathEntry[],
  width: number,
): { first?: PathEntry; hidden: readonly PathEntry[]; last: readonly PathEntry[] } {
  const [first, ...others] = path
  let rest = width - (first ? widthOf(first) : 0)
  let start = others.length
  for (; start > 0; start--) {
    const next = widthOf(others[start - 1] as PathEntry)
    if (rest < next) break
    rest -= next
  }
  return { first, hidden: others.slice(0, start), last: others.slice(start) }
}
