/**
 * A list is written anew when its kind changes, or when two become one. Points that somebody else had begun in it meanwhile would
 * go with the former one.
 */
import * as Y from 'yjs'
import { itemsOf, readText } from './texts'
import { findTextsOfTwins } from './twins'

/** The nearest line that goes on in the new list. */
export interface Neighbour {
  text: Y.XmlText
  isAbove: boolean
  /** So many letters at the end of that line had been taken from there: Enter parts a line by writing its rest anew. */
  parted: number
}

const pointNames = new Set(['listItem', 'taskItem'])
const findPoint = ({ parent }: Y.XmlText): Y.XmlElement | null => {
  for (let element = parent; element instanceof Y.XmlElement; element = element.parent)
    if (pointNames.has(element.nodeName)) return element
  return null
}

/** Also those that are gone. */
function* textsIn({ content }: Y.Item): Generator<Y.XmlText> {
  if (!(content instanceof Y.ContentType)) return
  if (content.type instanceof Y.XmlText) yield content.type
  else for (const item of itemsOf(content.type)) yield* textsIn(item)
}

/** At its end, before the list went. */
function countParted(text: Y.XmlText, deleteSet: Y.Transaction['deleteSet']): number {
  let count = 0
  for (const { id, content, deleted, length } of itemsOf(text)) {
    if (content instanceof Y.ContentFormat) continue
    count = deleted && !Y.isDeleted(deleteSet, id) ? count + length : 0
  }
  return count
}

function findGoneList(text: Y.XmlText): Y.Item | null {
  let list = findPoint(text)?._item ?? null
  while (list) {
    const above: Y.Item | null = (list.parent as Y.XmlElement)._item
    if (!above?.deleted) break
    list = above
  }
  return list
}

/** `findSuccessor`: the text that goes on with a line that is gone. */
export function openGoneLists(
  deleteSet: Y.Transaction['deleteSet'],
  findSuccessor: (text: Y.XmlText) => Y.XmlText | undefined,
) {
  const known = new Map<Y.XmlText, Neighbour>()
  const lists = new Map<Y.Item, { texts: Y.XmlText[]; first: number }>()
  function open(list: Y.Item) {
    const texts = [...textsIn(list)]
    const opened = { texts, first: texts.findIndex(findSuccessor) }
    lists.set(list, opened)
    return opened
  }
  return {
    /** And nobody else has made the same one. */
    isPoint: (text: Y.XmlText): boolean =>
      findGoneList(text) !== null && !findTextsOfTwins(text).some(twin => readText(twin)),
    /** `order`: of several points, the one with the highest is put back first. Without a neighbour the whole list is gone. */
    findPlace(text: Y.XmlText): { neighbour: Neighbour | null; order: number } {
      const list = findGoneList(text)
      const { texts, first } = (list && (lists.get(list) ?? open(list))) || { texts: [], first: -1 }
      const index = texts.indexOf(text)
      if (index < first) {
        const below = findSuccessor(texts[first] as Y.XmlText) as Y.XmlText
        return { neighbour: { text: below, isAbove: false, parted: 0 }, order: -index }
      }
      for (let at = index - 1; first >= 0 && at >= first; at--) {
        const above = texts[at] as Y.XmlText
        const successor = findSuccessor(above)
        const neighbour = successor
          ? { text: successor, isAbove: true, parted: countParted(above, deleteSet) }
          : known.get(above)
        if (!neighbour) continue
        known.set(text, neighbour)
        return { neighbour, order: index }
      }
      return { neighbour: null, order: index }
    },
  }
}

/** What stands in that line again is no part of this one any more. */
export function withoutRest(words: string, { text, parted }: Neighbour): string {
  const rest = parted ? readText(text).slice(-parted) : ''
  return rest.length > 2 && words.endsWith(rest) ? words.slice(0, -rest.length) : words
}

export function putBeside({ text, isAbove }: Neighbour, words: string): void {
  const beside = findPoint(text) ?? (text.parent as Y.XmlElement)
  const line = new Y.XmlElement('paragraph')
  line.insert(0, [new Y.XmlText(words)])
  const isPoint = pointNames.has(beside.nodeName)
  const added = isPoint ? new Y.XmlElement(beside.nodeName) : line
  if (isPoint) added.insert(0, [line])
  const parent = beside.parent as Y.XmlFragment
  parent.insert(parent.toArray().indexOf(beside) + (isAbove ? 1 : 0), [added])
}
