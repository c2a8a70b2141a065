/**
 * What store and server both do with the bytes of a document. It brings the library along: the store imports it only
 * when there is a document.
 */
import * as Y from 'yjs'
import type { RichText, StoredDocument } from '#contract/documents'
import { filePath } from '#contract/file-path'
import { TavrikError } from '../errors/errors'
import { findFormerBlocks, isFormerBlock } from './former'
import { fragmentName, isUntouched, isWhole, markNameOf, openDocument, readDocument } from './lines'
import { followMoves, movesIn } from './moves'
import { after, findNew } from './parts'
import { documentMarks, documentNodes, sharedParts } from './schema-names'

/** Nobody nests that deep, and reading takes a step into each node. */
const maxDepth = 100

export { fragmentName }
export const emptyContent: Uint8Array = Y.encodeStateAsUpdate(new Y.Doc())
export const isEmpty = (update: Uint8Array): boolean => update.length <= emptyContent.length
export const joinUpdates = (updates: Uint8Array[]): Uint8Array => Y.mergeUpdates(updates)
/** These two read the bytes as they are, without building the document. */
export const stateVectorOf = (content: Uint8Array): Uint8Array => Y.encodeStateVectorFromUpdate(content)
export const lackedBy = (stateVector: Uint8Array | undefined, content: Uint8Array): Uint8Array =>
  stateVector ? Y.diffUpdate(content, stateVector) : content

export function isReadable(update: Uint8Array): boolean {
  try {
    Y.decodeUpdate(update)
    return true
  } catch {
    return false
  }
}

/** What an update adds, without the document for which it was written: as it was typed, a line for each block. */
export function readTyped(update: Uint8Array): string {
  const { structs, ds } = Y.decodeUpdate(update)
  const lettersOf = ({ id, content }: Y.Item): string => {
    if (content instanceof Y.ContentType) return content.type instanceof Y.XmlElement ? '\n' : ''
    if (!(content instanceof Y.ContentString)) return ''
    return content.str.replace(/[\s\S]/g, (letter, place: number) => (Y.isDeleted(ds, after(id, place)) ? '' : letter))
  }
  return structs
    .map(struct => (struct instanceof Y.Item ? lettersOf(struct) : ''))
    .join('')
    .trim()
}

const refuse = (why: string): never => {
  throw new TavrikError('API_VALIDATION_FAILED', why)
}

/** Over a table of millions of columns every editor would hang. */
const maxColumns = 1000

/** Attributes are plain values. */
function isAttribute({ content, parentSub }: Y.Item): boolean {
  if (!(content instanceof Y.ContentAny)) return false
  const value: unknown = content.arr[0]
  if (parentSub === 'colspan') return Number.isInteger(value) && Number(value) >= 1 && Number(value) <= maxColumns
  // Editors take a table away whose widths are none.
  if (parentSub === 'colwidth') return value === null || (Array.isArray(value) && value.length <= maxColumns)
  if (parentSub === '#type') return documentNodes.has(String(value))
  return true
}

function isPart({ content, parent }: Y.Item): boolean {
  if (content instanceof Y.ContentFormat) return documentMarks.has(markNameOf(content.key))
  if (content instanceof Y.ContentString) return parent instanceof Y.XmlText
  if (!(content instanceof Y.ContentType)) return false
  const { type } = content
  if (type instanceof Y.XmlText) return parent instanceof Y.XmlElement && parent.nodeName === 'tableCell'
  const place = parent instanceof Y.XmlText ? 'text' : (parent as Y.XmlElement).nodeName
  return type instanceof Y.XmlElement && sharedParts[place]?.has(type.nodeName) === true
}

/** Throws for what an editor could not show: editors take that out of the document, or stop working over it. */
function check(item: Y.Item): void {
  if (item.deleted || !item.parent) return
  let around = item
  for (let depth = 0; (around.parent as Y.AbstractType<unknown>)._item; depth++) {
    if (depth > maxDepth) refuse('A document is nested too deep')
    around = (around.parent as Y.AbstractType<unknown>)._item as Y.Item
  }
  // It waits on a device for the server, which takes it into the text.
  if (around.content instanceof Y.ContentType && isFormerBlock(around.content.type)) return
  if (!(item.parentSub === null ? isPart(item) : isAttribute(item)))
    refuse('A document holds text, and the blocks that its editor knows')
}

interface Link {
  href?: unknown
}
const isOfFile = (address: unknown): address is string => typeof address === 'string' && address.includes(filePath(''))
/** A picture has its address there, a badge the id of its file. */
function findInAttribute({ parent, parentSub }: Y.Item, value: unknown): string[] {
  if (isOfFile(value)) return [value]
  const isOfBadge = parentSub === 'id' && parent instanceof Y.XmlElement && parent.nodeName === 'badge'
  return isOfBadge && parent.getAttribute('type') === 'file' ? [filePath(String(value))] : []
}

export type OpenContent = ReturnType<typeof openContent>

/**
 * A document made of these updates. It stays open: taking one more in costs the same in a long one as in a short one.
 * `isMeeting`: where the changes of all people meet.
 */
export function openContent(updates: readonly Uint8Array[], { isMeeting = false } = {}) {
  // What was deleted stays known by its place only.
  const doc = openDocument(updates)
  let removed = 0
  let hasFollowed = false

  function noteRemoved({ beforeState, deleteSet }: Y.Transaction): void {
    for (const [client, ranges] of deleteSet.clients) {
      const known = beforeState.get(client) ?? 0
      for (const { clock, len } of ranges) removed += Math.max(0, Math.min(clock + len, known) - clock)
    }
  }
  function checkNew(change: Y.Transaction): void {
    if (doc.share.size > 1 || !isWhole(doc)) refuse('A document has one text')
    findNew(change).forEach(check)
  }

  return {
    /**
     * Answers with what was new in it, if anything. Throws for what is no rich text: then this copy is spoiled, and has
     * to be opened anew.
     */
    add(update: Uint8Array): Uint8Array | undefined {
      let added: Uint8Array | undefined
      let transaction: Y.Transaction | undefined
      const note = (made: Uint8Array, _origin: unknown, _doc: Y.Doc, by: Y.Transaction) => {
        added = made
        transaction = by
      }
      doc.on('update', note)
      removed = 0
      hasFollowed = false
      try {
        doc.transact(change => {
          // Of what was moved only that is followed which comes now.
          if (isMeeting) movesIn(doc)
          Y.applyUpdate(doc, update)
          hasFollowed = isMeeting && followMoves(change, update)
        })
      } finally {
        doc.off('update', note)
      }
      if (transaction) {
        checkNew(transaction)
        noteRemoved(transaction)
      }
      return added
    },
    /** What `add` would take in. Unlike its answer it takes nothing away that its writer had not heard of. */
    findNews: (update: Uint8Array): Uint8Array => Y.diffUpdate(update, Y.encodeStateVector(doc)),
    /** Whether the last update had to be followed by words that others have put elsewhere. */
    hasWordsPutBack: () => hasFollowed,
    /** What the last update took away of the text that was there: letters, and blocks. */
    countRemoved: () => removed,
    countLetters() {
      let count = 0
      for (const parts of doc.store.clients.values())
        for (const part of parts)
          if (part instanceof Y.Item && !part.deleted && part.content instanceof Y.ContentString) count += part.length
      return count
    },
    /** Of the former kind, which only the server changes: till then the text is empty. */
    isFormer: () => isUntouched(doc) && findFormerBlocks(doc).length > 0,
    /** Some of it builds on what is not here. That is kept, and shows when the rest has come. */
    hasGaps: () => Boolean(doc.store.pendingStructs ?? doc.store.pendingDs),
    encode: () => (doc.store.clients.size > 1 ? Y.encodeStateAsUpdate(doc) : emptyContent),
    /** In which the library holds it: each is what somebody typed in one go, or a block. */
    countParts() {
      let count = 0
      for (const parts of doc.store.clients.values()) count += parts.length
      return count
    },
    /**
     * The addresses of the files that it shows, and to which it links. Each part knows whether it is still there, but for
     * the ends of a link: these stay behind its words.
     */
    findFileAddresses(): string[] {
      const found: string[] = []
      let isLinked = false
      for (const parts of doc.store.clients.values()) {
        for (const part of parts) {
          if (!(part instanceof Y.Item) || part.deleted) continue
          if (part.content instanceof Y.ContentFormat) isLinked ||= isOfFile((part.content.value as Link | null)?.href)
          else if (part.content instanceof Y.ContentAny) found.push(...findInAttribute(part, part.content.arr.at(-1)))
        }
      }
      return isLinked ? [...found, JSON.stringify(this.read().json)] : found
    },
    /** Throws where it holds anything but rich text. */
    read(): Required<Pick<StoredDocument, 'json' | 'text'>> {
      if (!isWhole(doc)) refuse('A document has one text')
      const json = readDocument(doc)
      return { json, text: textOf(json) }
    },
  }
}

/** A line for each block. */
function textOf({ type, text, content = [] }: RichText): string {
  if (type === 'hardBreak') return '\n'
  return text ?? content.map(textOf).join(content.some(child => child.type === 'text') ? '' : '\n')
}
