/**
 * Documents of the former kind: each line was a text of its own, within its heading, list or table. Whoever stores one changes it
 * once, as one more change of it, so that devices get it like any other.
 */
import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { beginning, fragmentName, markNameOf, textIn } from './lines'
import { writeBlocks } from './make-text'
import { documentNodes } from './schema-names'

function readFormer(parent: Y.XmlFragment): RichText[] {
  return parent.toArray().flatMap((node): RichText | RichText[] => {
    if (node instanceof Y.XmlText)
      return (node.toDelta() as { insert: string; attributes?: object }[]).map(({ insert, attributes = {} }) => ({
        type: 'text',
        text: insert,
        marks: Object.entries(attributes).map(([name, attrs]) => ({ type: markNameOf(name), attrs })),
      }))
    const element = node as Y.XmlElement
    return { type: element.nodeName, attrs: element.getAttributes(), content: readFormer(element) }
  })
}

export const isFormerBlock = (node: unknown): node is Y.XmlElement =>
  node instanceof Y.XmlElement && documentNodes.has(node.nodeName)
/** They stand beside the text. */
export const findFormerBlocks = (doc: Y.Doc): Y.XmlElement[] =>
  doc.getXmlFragment(fragmentName).toArray().filter(isFormerBlock)

/** Answers with the same document in the present form. */
export function convertFormer(content: Uint8Array): Uint8Array {
  const doc = new Y.Doc()
  Y.applyUpdate(doc, content)
  const fragment = doc.getXmlFragment(fragmentName)
  if (!findFormerBlocks(doc).length) return content
  const blocks = readFormer(fragment)
  fragment.delete(0, fragment.length)
  Y.applyUpdate(doc, beginning)
  writeBlocks(textIn(doc), blocks)
  return Y.encodeStateAsUpdate(doc)
}
