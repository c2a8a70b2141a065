/**
 * Whoever makes a heading or a list of a line puts another in its place. What somebody else was writing in the former one
 * would go with it: the end of a word on a slow connection, and all that was written while one of them had none.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'

interface Part {
  words: string
  /** Whoever replaced the line had not heard of it. */
  isUnheard: boolean
}
interface LostLine {
  parts: Part[]
  /** The text that stands for it now, and where it begins to say the same. */
  successor?: { text: Y.XmlText; at: number } | undefined
  /** Among the lines of the document. */
  index: number
}
type IsUnheard = (id: Y.ID) => boolean

/** Fewer letters were typed while the line was taken away, and would stay as a shred of a word. */
const minLettersOfLine = 20

function* itemsOf({ _start }: Pick<Y.XmlText, '_start'>): Generator<Y.Item> {
  for (let item = _start; item; item = item.right) yield item
}
const readText = (text: Y.XmlText) =>
  [...itemsOf(text)]
    .map(({ content, deleted }) => (content instanceof Y.ContentString && !deleted ? content.str : ''))
    .join('')

function findNewTexts({ doc, beforeState, afterState }: Y.Transaction): Y.XmlText[] {
  return [...afterState].flatMap(([client, clock]) => {
    const since = beforeState.get(client) ?? 0
    const structs = since < clock ? (doc.store.clients.get(client) ?? []) : []
    return structs.slice(structs.length ? Y.findIndexSS(structs, since) : 0).flatMap(struct => {
      if (!(struct instanceof Y.Item && !struct.deleted && struct.content instanceof Y.ContentType)) return []
      return struct.content.type instanceof Y.XmlText ? struct.content.type : []
    })
  })
}

/** As it was before. */
function readParts(text: Y.XmlText, { beforeState, deleteSet }: Y.Transaction, isUnheard: IsUnheard): Part[] {
  const parts: Part[] = []
  for (const { id, content, deleted } of itemsOf(text)) {
    const wasThere = id.clock < (beforeState.get(id.client) ?? 0) && (!deleted || Y.isDeleted(deleteSet, id))
    if (!(content instanceof Y.ContentString && wasThere)) continue
    for (const [at, letter] of content.str.split('').entries()) {
      const isNew = isUnheard(Y.createID(id.client, id.clock + at))
      const last = parts.at(-1)
      if (last?.isUnheard === isNew) last.words += letter
      else parts.push({ words: letter, isUnheard: isNew })
    }
  }
  return parts
}

function findIndex(fragment: Y.XmlFragment, text: Y.XmlText): number {
  let item = text._item
  while (item && item.parent !== fragment) item = (item.parent as Y.XmlElement)._item
  let index = 0
  for (let before = item; before; before = before.left) if (!before.deleted) index += before.length
  return index
}

interface Authorship {
  /** Whoever sent this change can't have read it. */
  isUnheard: IsUnheard
  /** Probably nobody has read it yet: that counts where the line goes on in another one, which lacks it. */
  isNews: IsUnheard
}
function findLost(fragment: Y.XmlFragment, transaction: Y.Transaction, { isUnheard, isNews }: Authorship): LostLine[] {
  const isLost = (id: Y.ID) => isUnheard(id) || isNews(id)
  const texts = new Set<Y.XmlText>()
  Y.iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
    if (!(struct instanceof Y.Item && struct.content instanceof Y.ContentString && isLost(struct.lastId))) return
    if (struct.parent instanceof Y.XmlText && struct.parent._item?.deleted) texts.add(struct.parent)
  })
  if (!texts.size) return []
  const present = findNewTexts(transaction).map(text => ({ text, words: readText(text) }))
  const findSuccessor = (parts: readonly Part[]) => {
    const known = parts.map(part => (part.isUnheard ? '' : part.words)).join('')
    const found = present.find(({ words }) => (known ? words.includes(known) : !words))
    return found && { text: found.text, at: found.words.indexOf(known) }
  }
  return [...texts].flatMap(text => {
    spend(present.length)
    const parts = readParts(text, transaction, isLost)
    const all = parts.map(({ words }) => words).join('')
    if (present.some(({ words }) => words.includes(all))) return []
    const successor = findSuccessor(parts)
    const index = findIndex(fragment, text)
    return successor ? { parts, successor, index } : { parts: readParts(text, transaction, isUnheard), index }
  })
}

function putBack(fragment: Y.XmlFragment, { parts, successor, index }: LostLine): void {
  if (successor) {
    let { at } = successor
    for (const { words, isUnheard } of parts) {
      if (isUnheard) successor.text.insert(at, words)
      at += words.length
    }
    return
  }
  const words = parts.map(part => (part.isUnheard ? part.words : '')).join('')
  if (words.length < minLettersOfLine) return
  const line = new Y.XmlElement('paragraph')
  line.insert(0, [new Y.XmlText(words.trim())])
  fragment.insert(index, [line])
}

/**
 * Takes in what comes from others, and puts back what was written in lines that they had replaced or taken away before they
 * heard of it. `isOurs`: what this copy answers for, so that it is put back once. `isNews`: written a moment ago, or without
 * a connection.
 */
export function takeInBesideWords(
  fragment: Y.XmlFragment,
  update: Uint8Array,
  {
    origin,
    isOurs = () => true,
    isNews = () => false,
  }: { origin?: unknown; isOurs?: IsUnheard; isNews?: IsUnheard } = {},
): void {
  const doc = fragment.doc as Y.Doc
  const lost: LostLine[] = []
  const look = (transaction: Y.Transaction) => {
    if (!transaction.deleteSet.clients.size) return
    const { ds } = Y.decodeUpdate(update)
    const isUnheard = (id: Y.ID) => isOurs(id) && !Y.isDeleted(ds, id)
    lost.push(...findLost(fragment, transaction, { isUnheard, isNews: id => isOurs(id) && isNews(id) }))
  }
  doc.on('afterTransaction', look)
  try {
    Y.applyUpdate(doc, update, origin)
  } finally {
    doc.off('afterTransaction', look)
  }
  if (lost.length) doc.transact(() => lost.forEach(line => void putBack(fragment, line)))
}
