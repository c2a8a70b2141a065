/**
 * What store and server both do with the bytes of a document. It brings the library along: the store imports it only
 * when there is a document.
 */
import * as Y from 'yjs'
import type { RichText, StoredDocument } from '#contract/documents'

/** Where the editor keeps its text. */
const fragmentName = 'default'
/** Nobody nests that deep, and reading takes a step into each node. */
const deepest = 100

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

/** A document made of these updates. */
export function openContent(updates: readonly Uint8Array[]) {
  const doc = new Y.Doc()
  const fragment = doc.getXmlFragment(fragmentName)
  for (const update of updates) Y.applyUpdate(doc, update)

  return {
    /** Answers with what was new in it, if anything. */
    add(update: Uint8Array): Uint8Array | undefined {
      let added: Uint8Array | undefined
      const note = (made: Uint8Array) => {
        added = made
      }
      doc.on('update', note)
      Y.applyUpdate(doc, update)
      doc.off('update', note)
      return added
    },
    /** Some of it builds on what is not here. That is kept, and shows when the rest has come. */
    hasGaps: () => Boolean(doc.store.pendingStructs ?? doc.store.pendingDs),
    encode: () => Y.encodeStateAsUpdate(doc),
    /** Throws where it holds anything but rich text. */
    read(): Required<Pick<StoredDocument, 'json' | 'text'>> {
      if (doc.share.size > 1) throw new Error('A document has one fragment')
      const json = { type: 'doc', content: childrenOf(fragment, 0) }
      return { json, text: textOf(json) }
    },
  }
}

function childrenOf(parent: Y.XmlFragment, depth: number): RichText[] {
  if (depth > deepest) throw new Error('A document is nested too deep')
  return parent.toArray().flatMap(node => {
    if (node instanceof Y.XmlText) return node.toDelta().map(toText)
    if (!(node instanceof Y.XmlElement)) throw new Error('A document holds elements and texts only')
    const [attrs, content] = [node.getAttributes(), childrenOf(node, depth + 1)]
    return {
      type: node.nodeName,
      ...(Object.keys(attrs).length > 0 && { attrs }),
      ...(content.length > 0 && { content }),
    }
  })
}

function toText({ insert, attributes = {} }: { insert: unknown; attributes?: object }): RichText {
  if (typeof insert !== 'string') throw new Error('A text holds letters only')
  // Marks that may overlap, such as comments, bear a hash behind their name.
  const marks = Object.entries(attributes).map(([name, attrs]) => ({ type: name.replace(/--[\w+/=]{8}$/, ''), attrs }))
  return { type: 'text', text: insert, ...(marks.length > 0 && { marks }) }
}

/** A line for each block. */
function textOf({ type, text, content = [] }: RichText): string {
  if (type === 'hardBreak') return '\n'
  return text ?? content.map(textOf).join(content.some(child => child.type === 'text') ? '' : '\n')
}
