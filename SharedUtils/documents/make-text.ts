/** Writes whole blocks: a document that is made here, or one of the former kind. */
import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { type List, type Look, lineName, markKeyOf, writeLook } from './lines'

const wordless: ReadonlySet<string> = new Set(['table', 'imageBlock', 'embedLink'])
const isList = ({ type }: RichText) => type === 'bulletList' || type === 'orderedList'
export const given = (attrs: object = {}): Record<string, unknown> =>
  Object.fromEntries(Object.entries(attrs).filter(([, value]) => value != null))

type ListPlace = Pick<Look, 'list' | 'isApart'>

function* readBlocks(
  blocks: readonly RichText[],
  depth: number,
  first?: ListPlace,
): Generator<{ block: RichText; look: Look }> {
  for (const [index, block] of blocks.entries()) {
    const isApart = index > 0 && isList(blocks[index - 1] as RichText)
    if (isList(block)) {
      const list: List = { type: block.type, attrs: given(block.attrs) }
      for (const [number, { content = [] }] of (block.content ?? []).entries())
        yield* readBlocks(content, depth + 1, { list, isApart: isApart && number === 0 })
      continue
    }
    const place = index === 0 && first ? first : { list: null, isApart: false }
    yield { block, look: { type: block.type, attrs: given(block.attrs), depth, ...place } }
  }
}

export function makeElement(name: string, attrs: object = {}): Y.XmlElement {
  const element = new Y.XmlElement(name)
  for (const [key, value] of Object.entries(given(attrs))) element.setAttribute(key, value as string)
  return element
}

/** Answers with its parts. */
export function makeText(blocks: readonly RichText[]): { insert: unknown; attributes?: object }[] {
  return [...readBlocks(blocks, 0)].flatMap(({ block, look }) => {
    const { content = [] } = block
    const marker = new Y.XmlElement(wordless.has(block.type) ? block.type : lineName)
    writeLook(marker, look)
    if (block.type === 'table') marker.insert(0, content.map(makeRow))
    const words = wordless.has(block.type) ? [] : content
    return [
      { insert: marker },
      ...words.map(({ type, text, attrs, marks = [] }) => ({
        insert: text ?? makeElement(type, attrs),
        attributes: Object.fromEntries(marks.map(({ type, attrs = {} }) => [markKeyOf(type, attrs), attrs])),
      })),
    ]
  })
}

function makeRow({ content = [] }: RichText): Y.XmlElement {
  const row = new Y.XmlElement('tableRow')
  const cells = content.map(({ type, attrs, content = [] }) => {
    const cell = makeElement('tableCell', { ...attrs, ...(type !== 'tableCell' && { '#type': type }) })
    const text = new Y.XmlText()
    text.applyDelta(makeText(content))
    cell.insert(0, [text])
    return cell
  })
  row.insert(0, cells)
  return row
}

/** In the place of all that stands there. */
export function writeBlocks(text: Y.XmlText, blocks: readonly RichText[]): void {
  text.doc?.transact(() => {
    text.delete(0, text.length)
    text.applyDelta(makeText(blocks))
  })
}
