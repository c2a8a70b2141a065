/** The shared text below the words: its parts as the library keeps them, those that are gone included. */
import * as Y from 'yjs'

export function* itemsOf({ _start }: Pick<Y.XmlText, '_start'>): Generator<Y.Item> {
  for (let item = _start; item; item = item.right) yield item
}
/** In the order in which they stand there. */
export function* textsIn(type: Y.XmlFragment | Y.XmlText): Generator<Y.XmlText> {
  if (type instanceof Y.XmlText) yield type
  else
    for (const { content, deleted } of itemsOf(type))
      if (!deleted && content instanceof Y.ContentType) yield* textsIn(content.type as Y.XmlFragment)
}
export const readText = (text: Y.XmlText): string =>
  [...itemsOf(text)]
    .map(({ content, deleted }) => (content instanceof Y.ContentString && !deleted ? content.str : ''))
    .join('')

/** What it said before these were deleted. */
export const readGone = (text: Y.XmlText, deleted: Y.Transaction['deleteSet']): string =>
  [...itemsOf(text)]
    .map(({ id, content }) => (content instanceof Y.ContentString && Y.isDeleted(deleted, id) ? content.str : ''))
    .join('')

/** Typed before a line, they make a heading or a list of it, and go. Several people may have typed some. */
const signs = /^((#+|[-+*]|\d+\.)\s?)+/
export const withoutSigns = (words: string): string => words.replace(signs, '')

export function findNewTexts({ doc, beforeState }: Y.Transaction): Y.XmlText[] {
  return [...doc.store.clients].flatMap(([client, all]) => {
    const since = beforeState.get(client) ?? 0
    const structs = since < Y.getState(doc.store, client) ? all : []
    return structs.slice(structs.length ? Y.findIndexSS(structs, since) : 0).flatMap(struct => {
      if (!(struct instanceof Y.Item && !struct.deleted && struct.content instanceof Y.ContentType)) return []
      return struct.content.type instanceof Y.XmlText ? struct.content.type : []
    })
  })
}

const isPresent = ({ content, deleted }: Y.Item) => !deleted && content instanceof Y.ContentString
/** The last one of so many. */
export function findLetter(text: Y.XmlText, count: number): Y.ID | null {
  let left = count
  for (const item of itemsOf(text)) {
    if (!isPresent(item)) continue
    if (left <= item.length) return left ? Y.createID(item.id.client, item.id.clock + left - 1) : null
    left -= item.length
  }
  return null
}
/** Up to this one. */
export function countLetters(text: Y.XmlText, { client, clock }: Y.ID): number {
  let count = 0
  for (const item of itemsOf(text)) {
    if (!isPresent(item)) continue
    const { id, length } = item
    if (id.client === client && id.clock <= clock && clock < id.clock + length) return count + clock - id.clock + 1
    count += length
  }
  return count
}
