import * as Y from 'yjs'
import { fragmentName } from './content'

type Attributes = Readonly<Record<string, string>>
interface Change {
  /** Of a picture or a link. */
  address(address: string): string
  /** Of an entry or a file that stands among the words: these are named by their ids. Answers with those that change. */
  badge(attributes: Attributes): Attributes
}

/**
 * A copy of a document, whose pictures, links and badges lead elsewhere. They stand in the attributes of its nodes and of
 * its marks; the words stay as people wrote them. Comments stay with the original, so no passage is marked as having one.
 */
export function copyContent(content: Uint8Array, change: Change): Uint8Array {
  const document = new Y.Doc()
  Y.applyUpdate(document, content)
  document.transact(() => changeWithin(document.getXmlFragment(fragmentName), change))
  return Y.encodeStateAsUpdate(document)
}

function changeWithin(parent: Y.XmlFragment, change: Change): void {
  for (const node of parent.toArray()) {
    if (node instanceof Y.XmlText) changeMarks(node, change)
    if (!(node instanceof Y.XmlElement)) continue
    const attributes = node.getAttributes() as Attributes
    for (const [name, value] of Object.entries(attributes)) {
      if (typeof value === 'string' && change.address(value) !== value) node.setAttribute(name, change.address(value))
    }
    if (node.nodeName === 'badge')
      for (const [name, value] of Object.entries(change.badge(attributes))) node.setAttribute(name, value)
    changeWithin(node, change)
  }
}

function changeMarks(text: Y.XmlText, change: Change): void {
  let index = 0
  for (const { insert, attributes = {} } of text.toDelta() as {
    insert: unknown
    attributes?: Record<string, unknown>
  }[]) {
    const length = typeof insert === 'string' ? insert.length : 1
    if (attributes.commentMark) text.format(index, length, { commentMark: null })
    for (const [name, mark] of Object.entries(attributes)) {
      const { href } = (mark ?? {}) as { href?: unknown }
      if (typeof href === 'string' && change.address(href) !== href)
        text.format(index, length, { [name]: { ...(mark as object), href: change.address(href) } })
    }
    index += length
  }
}
