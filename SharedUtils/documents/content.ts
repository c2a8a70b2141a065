/**
 * What store and server both do with the bytes of a document. It brings the library along: the store imports it only
 * when there is a document.
 */
import * as Y from 'yjs'
import type { RichText, StoredDocument } from '#contract/documents'
import { filePath } from '#contract/file-path'
import { TavrikError } from '../errors/errors'
import { takeInBesideWords } from './keep-words'
import { openExactDocument } from './letters'
import { documentMarks, documentNodes } from './schema-names'

/** Where the editor keeps its text. */
export const fragmentName = 'default'
/** Nobody nests that deep, and reading takes a step into each node. */
const maxDepth = 100

export const emptyContent: Uint8Array = Y.encodeStateAsUpdate(new Y.Doc())
export const isEmpty = (update: Uint8Array): boolean => update.length <= emptyContent.length
export const joinUpdates = (updates: Uint8Array[]): Uint8Array => Y.mergeUpdates(updates)
/** These two read the bytes as they are, without building the document. */
export const stateVectorOf = (content: Uint8Array): Uint8Array => Y.encodeStateVectorFromUpdate(content)
export const lackedBy = (stateVector: Uint8Array | undefined, content: Uint8Array): Uint8Array =>
  stateVector ? Y.diffUpdate(content, stateVector) : content

/**
 * What a device offers of a whole document names all that was ever gone. Taken for a change, that would take words away which were
 * put elsewhere since. This leaves what is gone of the offered parts.
 */
export function withoutFormerRemovals(update: Uint8Array): Uint8Array {
  const { structs, ds } = Y.decodeUpdate(update)
  const encode = (removed: typeof ds) => Y.encodeSnapshot(Y.createSnapshot(removed, new Map())).slice(0, -1)
  const kept = Y.mergeDeleteSets([])
  for (const { id, length } of structs)
    for (const range of ds.clients.get(id.client) ?? []) {
      const clock = Math.max(id.clock, range.clock)
      const len = Math.min(id.clock + length, range.clock + range.len) - clock
      if (len > 0) kept.clients.set(id.client, [...(kept.clients.get(id.client) ?? []), { clock, len }])
    }
  // They stand at the end.
  const parts = update.subarray(0, update.length - encode(ds).length)
  return Uint8Array.from([...parts, ...encode(kept)])
}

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
  const isDeleted = (client: number, at: number) =>
    ds.clients.get(client)?.some(({ clock, len }) => clock <= at && at < clock + len) ?? false
  const lettersOf = ({ id, content }: Y.Item): string => {
    if (content instanceof Y.ContentType) return content.type instanceof Y.XmlElement ? '\n' : ''
    if (!(content instanceof Y.ContentString)) return ''
    return content.str.replace(/[\s\S]/g, (letter, place: number) =>
      isDeleted(id.client, id.clock + place) ? '' : letter,
    )
  }
  return structs
    .map(struct => (struct instanceof Y.Item ? lettersOf(struct) : ''))
    .join('')
    .trim()
}

const refuse = (why: string): never => {
  throw new TavrikError('API_VALIDATION_FAILED', why)
}

/** Marks that may overlap, such as comments, bear a hash behind their name. */
const markNameOf = (key: string): string => key.replace(/--[\w+/=]{8}$/, '')

/** Over a table of millions of columns every editor would hang. */
const maxColumns = 1000

/** Attributes are plain values. */
function isAttribute({ content, parentSub }: Y.Item): boolean {
  if (!(content instanceof Y.ContentAny)) return false
  const value: unknown = content.arr[0]
  if (parentSub === 'colspan') return Number.isInteger(value) && Number(value) >= 1 && Number(value) <= maxColumns
  // Editors take a table away whose widths are none.
  if (parentSub === 'colwidth') return value === null || (Array.isArray(value) && value.length <= maxColumns)
  return true
}

function isTextPart({ content }: Y.Item): boolean {
  if (content instanceof Y.ContentFormat) return documentMarks.has(markNameOf(content.key))
  return content instanceof Y.ContentString
}
function isNode({ content }: Y.Item, parent: Y.AbstractType<unknown>): boolean {
  if (!(content instanceof Y.ContentType)) return false
  const { type } = content
  if (type instanceof Y.XmlElement) return documentNodes.has(type.nodeName)
  // Beside blocks there are no words.
  return type instanceof Y.XmlText && parent instanceof Y.XmlElement
}

/** Throws for what an editor could not show: editors take that out of the document, or stop working over it. */
function check(item: Y.Item): void {
  let parent = item.parent as Y.AbstractType<unknown> | null
  if (item.deleted || !parent) return
  const isKnown =
    item.parentSub !== null ? isAttribute(item) : parent instanceof Y.XmlText ? isTextPart(item) : isNode(item, parent)
  if (!isKnown) refuse('A document holds text, and the blocks that its editor knows')
  for (let depth = 0; parent; depth++) {
    if (depth > maxDepth) refuse('A document is nested too deep')
    parent = (parent._item?.parent ?? null) as typeof parent
  }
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
 * `keepsWords`: where the texts of all people meet.
 */
export function openContent(updates: readonly Uint8Array[], { keepsWords = false } = {}) {
  // What was deleted stays known by its place only.
  const doc = keepsWords ? openExactDocument({ isMeeting: true }) : new Y.Doc()
  // Editors tidy up what several have marked at once. Here that would be a second change behind the one that came, and it
  // looks at all marks of a text for each of its parts. The library leaves it to whoever wrote elsewhere.
  doc.on('beforeObserverCalls', transaction => {
    transaction.local = true
  })
  const fragment = doc.getXmlFragment(fragmentName)
  for (const update of updates) Y.applyUpdate(doc, update)
  let removed = 0
  let hasPutBack = false

  function noteRemoved({ beforeState, deleteSet }: Y.Transaction): void {
    for (const [client, ranges] of deleteSet.clients) {
      const known = beforeState.get(client) ?? 0
      for (const { clock, len } of ranges) removed += Math.max(0, Math.min(clock + len, known) - clock)
    }
  }
  function checkNew({ beforeState, afterState }: Y.Transaction): void {
    if (doc.share.size > 1) refuse('A document has one fragment')
    for (const [client, clock] of afterState) {
      const since = beforeState.get(client) ?? 0
      if (since === clock) continue
      const structs = doc.store.clients.get(client) ?? []
      for (let at = Y.findIndexSS(structs, since); at < structs.length; at++) {
        const struct = structs[at]
        if (struct instanceof Y.Item) check(struct)
      }
    }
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
      hasPutBack = false
      try {
        if (keepsWords) hasPutBack = takeInBesideWords(fragment, update, { joinsTwins: true })
        else Y.applyUpdate(doc, update)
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
    /** Whether the last update had to be followed by words that it would have taken away unread. */
    hasWordsPutBack: () => hasPutBack,
    /** What the last update took away of the text that was there: letters, and blocks. */
    countRemoved: () => removed,
    countLetters() {
      let count = 0
      for (const parts of doc.store.clients.values())
        for (const part of parts)
          if (part instanceof Y.Item && !part.deleted && part.content instanceof Y.ContentString) count += part.length
      return count
    },
    /** Some of it builds on what is not here. That is kept, and shows when the rest has come. */
    hasGaps: () => Boolean(doc.store.pendingStructs ?? doc.store.pendingDs),
    encode: () => Y.encodeStateAsUpdate(doc),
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
      if (doc.share.size > 1) refuse('A document has one fragment')
      const json = { type: 'doc', content: childrenOf(fragment, 0) }
      return { json, text: textOf(json) }
    },
  }
}

function childrenOf(parent: Y.XmlFragment, depth: number): RichText[] {
  if (depth > maxDepth) refuse('A document is nested too deep')
  return parent.toArray().flatMap(node => {
    if (node instanceof Y.XmlText) return node.toDelta().map(toText)
    if (!(node instanceof Y.XmlElement)) return refuse('A document holds elements and texts only')
    const attrs = node.getAttributes()
    const content = childrenOf(node, depth + 1)
    return {
      type: node.nodeName,
      ...(Object.keys(attrs).length > 0 && { attrs }),
      ...(content.length > 0 && { content }),
    }
  })
}

function toText({ insert, attributes = {} }: { insert: unknown; attributes?: object }): RichText {
  if (typeof insert !== 'string') return refuse('A text holds letters only')
  const marks = Object.entries(attributes).map(([name, attrs]) => ({ type: markNameOf(name), attrs }))
  return { type: 'text', text: insert, ...(marks.length > 0 && { marks }) }
}

/** A line for each block. */
function textOf({ type, text, content = [] }: RichText): string {
  if (type === 'hardBreak') return '\n'
  return text ?? content.map(textOf).join(content.some(child => child.type === 'text') ? '' : '\n')
}
