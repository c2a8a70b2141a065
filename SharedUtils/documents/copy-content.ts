import * as Y from 'yjs'
import { markNameOf, openDocument, textIn } from './lines'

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
  const document = openDocument([content])
  document.transact(() => changeText(textIn(document), change))
  return Y.encodeStateAsUpdate(document)
}

function changeElement(element: Y.XmlElement, change: Change): void {
  const attributes = element.getAttributes() as Attributes
  for (const [name, value] of Object.entries(attributes)) {
    if (typeof value === 'string' && change.address(value) !== value) element.setAttribute(name, change.address(value))
  }
  if (element.nodeName === 'badge')
    for (const [name, value] of Object.entries(change.badge(attributes))) element.setAttribute(name, value)
  for (const child of element.toArray())
    if (child instanceof Y.XmlText) changeText(child, change)
    else changeElement(child as Y.XmlElement, change)
}

function changeText(text: Y.XmlText, change: Change): void {
  let index = 0
  for (const { insert, attributes = {} } of text.toDelta() as {
    insert: unknown
    attributes?: Record<string, unknown>
  }[]) {
    const length = typeof insert === 'string' ? insert.length : 1
    if (insert instanceof Y.XmlElement) changeElement(insert, change)
    for (const [name, mark] of Object.entries(attributes)) {
      if (markNameOf(name) === 'commentMark') text.format(index, length, { [name]: null })
      const { href } = (mark ?? {}) as { href?: unknown }
      if (typeof href === 'string' && change.address(href) !== href)
        text.format(index, length, { [name]: { ...(mark as object), href: change.address(href) } })
    }
    index += length
  }
}
