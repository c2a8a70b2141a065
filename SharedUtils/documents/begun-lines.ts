/** Whoever begins a line in a list that somebody else makes another one of gets it in that, on the level that it had. */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { type Lineage, maxNeighbours, type Stray, writeBeside } from './copies'
import { follow, lettersIn, nameOf } from './letters'
import { itemsOf } from './texts'

export const pointNames: ReadonlySet<string> = new Set(['listItem', 'taskItem'])
const listNames = new Set(['bulletList', 'orderedList'])

export const isPoint = (type: unknown): type is Y.XmlElement =>
  type instanceof Y.XmlElement && pointNames.has(type.nodeName)
const isList = (type: unknown): type is Y.XmlElement => type instanceof Y.XmlElement && listNames.has(type.nodeName)

interface Beginning {
  /** The text that goes on with what stood above the line. */
  above: Y.XmlText
  /** A list that began there with this line. */
  list: string | null
}

/** Where this letter stands now. Beside the words lie attributes and notes. */
function findText(change: Y.Transaction, lineage: Lineage, letter: Y.ID): Y.XmlText | null {
  const present = lineage.findPresent(change, letter)
  const parent = present && Y.getItem(change.doc.store, present).parent
  return parent instanceof Y.XmlText ? parent : null
}

const typeIn = ({ content }: Y.Item) => (content instanceof Y.ContentType ? content.type : null)

function findAbove(change: Y.Transaction, lineage: Lineage, start: Y.Item | null): Beginning | null {
  function search(item: Y.Item): Y.XmlText | null {
    const type = typeIn(item)
    if (type) {
      const inside = [...itemsOf(type as Y.XmlFragment)]
      // What stands below the first line of a point is on another level.
      for (const each of isPoint(type) ? inside : inside.reverse()) {
        const found = search(each)
        if (found) return found
      }
      return null
    }
    return findText(change, lineage, item.lastId)
  }
  for (let item = start; item; item = (item.parent as Y.XmlElement)._item) {
    const type = typeIn(item)
    for (let { left } = item; left; { left } = left) {
      spend(1)
      const above = search(left)
      if (above) return { above, list: isList(type) ? type.nodeName : null }
    }
  }
  return null
}

const prefix = 'begun '

/** What `noteBegun` has said of this line. */
function readBegun(change: Y.Transaction, fragment: Y.XmlFragment, lineage: Lineage, line: Y.ID): Beginning | null {
  const content = fragment._map.get(`${prefix}${nameOf(line)}`)?.content
  const value: unknown = content instanceof Y.ContentAny ? content.arr[0] : null
  if (!Array.isArray(value)) return null
  const [client, clock, list] = value
  const above = findText(change, lineage, Y.createID(Number(client), Number(clock)))
  return above && { above, list: listNames.has(list) ? list : null }
}

/** Of a list that is gone nothing is left to look through. What was sent still says behind which point this line was begun. */
function findAboveSent(change: Y.Transaction, fragment: Y.XmlFragment, lineage: Lineage, line: Y.ID): Beginning | null {
  const { store } = change.doc
  const noted = readBegun(change, fragment, lineage, line)
  if (noted) return noted
  let id: Y.ID | null = line
  for (let count = 0; id && count < maxNeighbours; count++) {
    const place: Y.ID = id
    const sent = lineage.sent.find(({ id, length }) => follow(place, id, length, id))
    if (!(sent instanceof Y.Item)) return null
    const { origin, parent } = sent
    const type = typeIn(sent)
    // What is inside of something was made right behind it.
    const end = origin ? Math.min(origin.clock + maxNeighbours, Y.getState(store, origin.client)) : 0
    for (let clock = origin?.clock ?? 0; origin && clock < end; clock++) {
      spend(1)
      const above = findText(change, lineage, Y.createID(origin.client, clock))
      if (above) return { above, list: isList(type) ? type.nodeName : null }
    }
    id = origin ?? (parent instanceof Y.ID ? parent : null)
  }
  return null
}

const wrap = (name: string, inside: Y.XmlElement): Y.XmlElement => {
  const element = new Y.XmlElement(name)
  element.insert(0, [inside])
  return element
}

function putBelow({ above, list }: Beginning, line: Y.XmlElement): void {
  const block = above.parent as Y.XmlElement
  const point = isPoint(block.parent) ? block.parent : null
  const beside = point && !list ? point : block
  const parent = beside.parent as Y.XmlFragment
  const place = parent.toArray().indexOf(beside) + 1
  const next = parent.toArray()[place]
  if (list && isList(next)) next.insert(0, [wrap('listItem', line)])
  else if (list && point) parent.insert(place, [wrap(list, wrap('listItem', line))])
  else parent.insert(place, [point ? wrap(point.nodeName, line) : line])
}

/** Where a line belongs whose own place is gone: below another one, or as so many-th of the document. */
function findBeginning(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  lineage: Lineage,
  start: Y.ID | null,
): { beginning: Beginning | null; place: number } {
  // What is inside of something was made right behind it.
  for (let letter = start; letter && letter.clock >= 0; ) {
    const item: Y.Item | Y.GC = Y.getItem(change.doc.store, letter)
    if (item instanceof Y.Item) {
      let top: Y.Item | null = item
      while (top && top.parent !== fragment) top = (top.parent as Y.XmlElement | null)?._item ?? null
      if (top) {
        let place = 0
        for (let left = top.left; left; { left } = left) if (!left.deleted && left.countable) place += left.length
        return { beginning: findAbove(change, lineage, item), place }
      }
    }
    const beginning = findAboveSent(change, fragment, lineage, letter)
    if (beginning) return { beginning, place: 0 }
    letter = item.id.clock > 0 ? Y.createID(letter.client, item.id.clock - 1) : null
  }
  return { beginning: null, place: fragment.length }
}

/**
 * A line without words that came into a list which is gone, or went with it: what somebody is about to type there comes alone. It
 * finds its place by this note, also when the document was closed meanwhile.
 */
export function noteBegun(change: Y.Transaction, fragment: Y.XmlFragment, lineage: Lineage, line: Y.ID): void {
  const { beginning } = findBeginning(change, fragment, lineage, line)
  const letter = beginning && lettersIn(beginning.above).at(-1)
  if (letter) writeBeside(change, fragment, `${prefix}${nameOf(line)}`, [letter.client, letter.clock, beginning.list])
}

/** Answers with its text. */
export function beginLine(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  lineage: Lineage,
  { parent, origin, rightOrigin }: Pick<Stray, 'parent' | 'origin' | 'rightOrigin'>,
): Y.XmlText {
  const { beginning, place } = findBeginning(change, fragment, lineage, parent ?? origin ?? rightOrigin)
  const line = new Y.XmlElement('paragraph')
  const text = new Y.XmlText()
  line.insert(0, [text])
  if (beginning) putBelow(beginning, line)
  else fragment.insert(place, [line])
  return text
}

/**
 * The editor takes out a point of a list that does not begin with a paragraph, and all words below it. Two people may leave one so:
 * one makes a heading of its second line, the other takes the first one away. Answers whether there was any.
 */
export function keepPointsWhole(types: Iterable<unknown>): boolean {
  let hasFound = false
  for (const type of types) {
    if (!isPoint(type) || !type.length || type._item?.deleted) continue
    const first = type.get(0)
    if (first instanceof Y.XmlElement && first.nodeName === 'paragraph') continue
    const line = new Y.XmlElement('paragraph')
    line.insert(0, [new Y.XmlText()])
    type.insert(0, [line])
    hasFound = true
  }
  return hasFound
}
