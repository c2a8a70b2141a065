import * as Y from 'yjs'
import { fragmentName } from './content'

type Change = (address: string) => string

/**
 * A document whose pictures and links lead elsewhere. They stand in the attributes of its nodes and of its marks; the
 * words stay as people wrote them.
 */
export function mapAddresses(content: Uint8Array, change: Change): Uint8Array {
  const document = new Y.Doc()
  Y.applyUpdate(document, content)
  document.transact(() => changeWithin(document.getXmlFragment(fragmentName), change))
  return Y.encodeStateAsUpdate(document)
}

function changeWithin(parent: Y.XmlFragment, change: Change): void {
  for (const node of parent.toArray()) {
    if (node instanceof Y.XmlText) changeMarks(node, change)
    if (!(node instanceof Y.XmlElement)) continue
    for (const [name, value] of Object.entries(node.getAttributes())) {
      if (typeof value === 'string' && change(value) !== value) node.setAttribute(name, change(value))
    }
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
    for (const [name, mark] of Object.entries(attributes)) {
      const { href } = (mark ?? {}) as { href?: unknown }
      if (typeof href === 'string' && change(href) !== href)
        text.format(index, length, { [name]: { ...(mark as object), href: change(href) } })
    }
    index += length
  }
}
