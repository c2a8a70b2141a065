/**
 * Lines that several people began at the same place before they heard of each other. The library puts them in the order of their
 * writers' numbers; here they are put in the order of their words. What somebody has put elsewhere on purpose stays there.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { isPoint } from './begun-lines'
import { addCopy, type Copy, lineageOf, writeNotes } from './copies'
import { lettersIn } from './letters'
import { readArranged } from './removals'
import { itemsOf, textsIn } from './texts'
import { findNewBlock } from './twins'

const typeOf = ({ content }: Y.Item) =>
  content instanceof Y.ContentType && content.type instanceof Y.XmlElement ? content.type : null

const hasWords = (block: Y.Item): boolean => {
  const type = typeOf(block)
  return type !== null && [...textsIn(type)].some(({ length }) => length > 0)
}

/** Whether something may stand beside it of which its writer had not heard. */
function hasMet({ id, left, origin, right, rightOrigin }: Y.Item): boolean {
  const isAbove = left ? !left.deleted && Y.compareIDs(left.lastId, origin) : !origin
  const isBelow = right ? !right.deleted && Y.compareIDs(right.id, rightOrigin) : !rightOrigin
  return !(isAbove && (isBelow || Y.compareIDs(right?.origin ?? null, id)))
}

/** What its writer saw below it, or what stands below that now. */
function findKnownBelow({ id, right, rightOrigin }: Y.Item): Y.Item | null {
  let isKnown = false
  for (let item = right; item; item = item.right) {
    spend(1)
    isKnown ||= Y.compareIDs(item.id, rightOrigin)
    if (!item.deleted && (isKnown || item.id.client === id.client)) return item
  }
  return null
}

/** Where all that stood there before this change did, counted from the start. */
function readPlaces(change: Y.Transaction, fragment: Y.XmlFragment): Map<unknown, number> {
  const gone = Y.mergeDeleteSets([change.deleteSet])
  const places = new Map<unknown, number>()
  let count = 0
  function read(type: Y.XmlFragment): void {
    for (const item of itemsOf(type as never)) {
      const { id, deleted, content, length } = item
      const isNew = id.clock >= (change.beforeState.get(id.client) ?? 0)
      if (!isNew && (!deleted || Y.isDeleted(gone, id))) places.set(item, count)
      count += length
      if (content instanceof Y.ContentType) read(content.type as Y.XmlFragment)
    }
  }
  read(fragment)
  return places
}

/** Writes the line anew right below the other one. */
function move(change: Y.Transaction, fragment: Y.XmlFragment, line: Y.Item, above: Y.Item | null): Y.Item {
  const lineage = lineageOf(fragment)
  const type = typeOf(line) as Y.XmlElement
  const letters = lettersIn(type)
  const moved = type.clone()
  ;(line.parent as Y.XmlFragment).insertAfter(above && typeOf(above), [moved])
  line.delete(change)
  const copies: Copy[] = []
  for (const [at, id] of lettersIn(moved).entries()) addCopy(copies, id, letters[at] as Y.ID)
  for (const copy of copies) lineage.add(copy)
  lineage.know(writeNotes(change, fragment, copies), copies)
  return moved._item as Y.Item
}

/** `texts`: those that came now. `hasFound`: somebody else had put the same words elsewhere. Answers whether any line had to go. */
export function putInOrder(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  texts: readonly Y.XmlText[],
  hasFound: boolean,
): boolean {
  const begun = new Set(texts.map(text => findNewBlock(text, change)).filter(block => !block.deleted && typeOf(block)))
  const met = [...begun].filter(block => hasFound || hasMet(block))
  const parents = new Set(met.map(({ parent }) => parent as Y.XmlElement))
  if (!parents.size) return false
  const { store } = change.doc
  const lineage = lineageOf(fragment)
  const former = readPlaces(change, fragment)
  const isArranged = readArranged(change, fragment)

  /** Where this letter did, unless somebody has put it elsewhere on purpose. */
  function findFormer(letter: Y.ID): number | null {
    const all = lineage.findAll(letter)
    if (all.some(isArranged)) return null
    for (const id of all) {
      const item = Y.getItem(store, id)
      const place = former.get(item)
      if (place !== undefined) return place + id.clock - item.id.clock
    }
    return null
  }
  /** Of its first known letter. */
  function findKnown(block: Y.Item): number | undefined {
    for (const letter of lettersIn(typeOf(block) as Y.XmlElement)) {
      const place = findFormer(letter)
      if (place !== null) return place
    }
    return former.get(block)
  }
  /** Whether words of this line stood in that one. */
  const comesFrom = (line: Y.Item, above: Y.Item) =>
    lettersIn(typeOf(line) as Y.XmlElement).some(letter =>
      lineage.findAll(letter).some(id => {
        const item: Y.Item | Y.GC = Y.getItem(store, id)
        return item instanceof Y.Item && Y.isParentOf(typeOf(above) as never, item)
      }),
    )
  /**
   * A line of new words belongs right above the one above which it was begun. Where that is gone, it belongs below all parts of the
   * upper one. Where both are, nobody knows: it stays.
   */
  function findPlace(block: Y.Item): number {
    const known = findKnown(block)
    if (known !== undefined) return known
    const above = block.origin && Y.getItem(store, block.origin)
    // Of several in a row each belongs right behind the one before.
    if (above && begun.has(above) && findKnown(above) === undefined) return placeOf(above)
    for (let below = findKnownBelow(block); below; below = findKnownBelow(below)) {
      const place = findKnown(below)
      if (place !== undefined) return Math.ceil(place) - 0.5
    }
    if (!above || above.deleted || !typeOf(above)) return Number.NaN
    let last = above
    for (let item = above.right; item; item = item.right) {
      spend(1)
      if (item.deleted || begun.has(item) || !hasWords(item)) continue
      if (!comesFrom(item, above)) break
      last = item
    }
    return Math.floor(placeOf(last)) + 0.5
  }
  const places = new Map<Y.Item, number>()
  const placeOf = (block: Y.Item): number => {
    const place = places.get(block) ?? findPlace(block)
    places.set(block, place)
    return place
  }
  /** On this side of it, up to the first words that belong there. */
  function findMisplaced(block: Y.Item, side: 'left' | 'right'): Y.Item[] {
    const found: Y.Item[] = []
    for (let item = block[side]; item; item = item[side]) {
      spend(1)
      if (item.deleted) continue
      const [upper, lower] = side === 'left' ? [item, block] : [block, item]
      if (placeOf(upper) > placeOf(lower)) found.push(item)
      else if (hasWords(item)) break
    }
    return found
  }

  const moved = new Map<Y.Item | null, Y.Item>()
  function put(line: Y.Item, above: Y.Item | null): void {
    const now = move(change, fragment, line, above)
    places.set(now, placeOf(line))
    moved.set(line, now)
  }
  for (const parent of parents) {
    if (isPoint(parent) || (parent as { nodeName?: string }).nodeName?.startsWith('table')) continue
    const blocks = [...itemsOf(parent as never)].filter(block => !block.deleted && begun.has(block))
    for (const block of blocks) placeOf(block)
    // Each looks as far as the next one that is where it belongs: the last one goes down first, and the first one up.
    for (const block of blocks.toReversed()) {
      if (!hasWords(block)) continue
      const next = moved.get(block.right)
      const above = next ? findAbove(next) : null
      const lowest = above && placeOf(above) < placeOf(block) ? above : findMisplaced(block, 'right').at(-1)
      if (lowest) put(block, lowest)
    }
    for (const block of blocks) {
      if (block.deleted) continue
      // Of thousands in a row all follow the first one. In an empty line at their end somebody may be about to write.
      const before = moved.get(block.left)
      const isWritten = hasWords(block) || Y.compareIDs(block.right?.origin ?? null, block.id)
      if (before && isWritten && placeOf(before) === placeOf(block)) {
        put(block, before)
        continue
      }
      const above = findMisplaced(block, 'left')
      const highest = above.at(-1)
      if (hasWords(block)) {
        if (highest) put(block, findAbove(highest))
        continue
      }
      const below = findMisplaced(block, 'right')
      // Somebody may be about to write there.
      for (const line of above.filter(hasWords)) put(line, block)
      for (const line of below.filter(hasWords)) put(line, findAbove(block))
    }
  }
  return moved.size > 0
}

function findAbove({ left }: Y.Item): Y.Item | null {
  let above = left
  while (above?.deleted) above = above.left
  return above
}
