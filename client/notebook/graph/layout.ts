/** Pages and their references as a graph, and where each page stands in it. Reads no screen, store or clock. */
import type { ListEntry } from '#contract/entries'
import type { NotebookKeys } from '#shared/notebook/fields'
import { isPage, pageUuidOf } from '#shared/notebook/outline'

export interface GraphLink {
  from: string
  to: string
}
export interface Graph {
  /** The best connected ones first. */
  pages: readonly { uuid: string; degree: number }[]
  links: readonly GraphLink[]
  /** So many had no room. */
  leftOut: number
}

/** More than that nobody can read, and laying them out would hold up the page. */
const maxPages = 250

/** References of blocks are those of their pages. `focused`: only these, with whatever they are connected to. */
export function buildGraph(entries: readonly ListEntry[], keys: NotebookKeys, focused: ReadonlySet<string>): Graph {
  const pageOf = new Map(entries.map(entry => [entry.uuid, pageUuidOf(entry, keys)]))
  const linked = new Map<string, GraphLink>()
  for (const entry of entries) {
    const from = pageUuidOf(entry, keys)
    for (const uuid of entry[keys.mentions] ?? []) {
      const to = pageOf.get(uuid)
      if (to && to !== from && !linked.has(`${to} ${from}`)) linked.set(`${from} ${to}`, { from, to })
    }
  }
  const isWanted = ({ from, to }: GraphLink) => !focused.size || focused.has(from) || focused.has(to)
  const links = [...linked.values()].filter(isWanted)
  const degrees = new Map<string, number>()
  for (const { from, to } of links) for (const uuid of [from, to]) degrees.set(uuid, (degrees.get(uuid) ?? 0) + 1)
  const pages = entries
    .filter(entry => isPage(entry, keys))
    .map(({ uuid }) => ({ uuid, degree: degrees.get(uuid) ?? 0 }))
    .filter(({ uuid, degree }) => !focused.size || focused.has(uuid) || degree > 0)
    .sort((page, other) => other.degree - page.degree)
  const shown = pages.slice(0, maxPages)
  const uuids = new Set(shown.map(({ uuid }) => uuid))
  return {
    pages: shown,
    links: links.filter(({ from, to }) => uuids.has(from) && uuids.has(to)),
    leftOut: pages.length - shown.length,
  }
}

export interface PlacedPage {
  uuid: string
  x: number
  y: number
}

/** In the units of the drawing. */
const distance = 110
const steps = 120

/** Linked pages attract each other, all others keep their distance. The same graph always looks the same. */
export function layOut({ pages, links }: Pick<Graph, 'pages' | 'links'>): PlacedPage[] {
  // A sunflower: the best connected in the middle, and no two at the same place.
  const places = pages.map(({ uuid }, index) => {
    const radius = distance * 0.6 * Math.sqrt(index)
    const angle = index * 2.39996
    return { uuid, x: radius * Math.cos(angle), y: radius * Math.sin(angle) }
  })
  const placeOf = new Map(places.map((place, index) => [place.uuid, index]))
  const pairs = links.flatMap(({ from, to }) => {
    const first = placeOf.get(from)
    const second = placeOf.get(to)
    return first === undefined || second === undefined ? [] : [[first, second] as const]
  })
  for (let step = 0; step < steps; step++) {
    const reach = distance * (1 - step / steps)
    const moves = places.map(({ x, y }) => ({ x: -x * 0.06, y: -y * 0.06 }))
    const push = (one: number, other: number, force: (length: number) => number) => {
      const a = places[one]
      const b = places[other]
      const moveA = moves[one]
      const moveB = moves[other]
      if (!a || !b || !moveA || !moveB) return
      const dx = a.x - b.x
      const dy = a.y - b.y
      const length = Math.max(1, Math.hypot(dx, dy))
      const strength = force(length) / length
      moveA.x += dx * strength
      moveA.y += dy * strength
      moveB.x -= dx * strength
      moveB.y -= dy * strength
    }
    for (let one = 0; one < places.length; one++)
      for (let other = one + 1; other < places.length; other++)
        push(one, other, length => (length > 3 * distance ? 0 : distance ** 2 / length / 2))
    for (const [one, other] of pairs) push(one, other, length => -(length ** 2) / distance / 2)
    for (const [index, place] of places.entries()) {
      const move = moves[index] ?? { x: 0, y: 0 }
      const length = Math.hypot(move.x, move.y)
      const scale = length > reach ? reach / length : 1
      place.x += move.x * scale
      place.y += move.y * scale
    }
  }
  return places
}
