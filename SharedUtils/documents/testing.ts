/** An editor's document, for tests. */
import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { openDocument, readLines, textIn } from './lines'
import { makeText } from './make-text'

const wordsOf = ({ text = '', marks = [] }: RichText) =>
  marks.reduce((words, { type }) => `<${type}>${words}</${type}>`, text)

export function openText(content?: Uint8Array) {
  const doc = openDocument(content ? [content] : [])
  const text = textIn(doc)
  /** Each with its words, and where these begin in the text. */
  function lines() {
    const found: { at: number; words: string }[] = []
    let at = 0
    for (const { insert } of text.toDelta() as { insert: unknown }[]) {
      if (typeof insert !== 'string') found.push({ at: at + 1, words: '' })
      else if (found.length) Object.assign(found.at(-1) as object, { words: (found.at(-1)?.words ?? '') + insert })
      at += typeof insert === 'string' ? insert.length : 1
    }
    return found.map(({ at, words }) => ({
      at,
      length: words.length,
      toString: () => words,
      insert: (place: number, added: string) => text.insert(at + place, added),
      delete: (place: number, length: number) => text.delete(at + place, length),
      format: (place: number, length: number, marks: object) => text.format(at + place, length, marks),
    }))
  }
  /** Answers with the update that it made. */
  function change(make: () => void): Uint8Array {
    let made: Uint8Array = Y.encodeStateAsUpdate(new Y.Doc())
    const note = doc.on('update', update => {
      made = update
    })
    doc.transact(make)
    doc.off('update', note)
    return made
  }
  const add = (...blocks: RichText[]) => {
    // In a new document there is a line already.
    const isNew = text.length === 1
    const [, ...rest] = makeText(blocks)
    text.applyDelta([
      { retain: text.length },
      ...(isNew && blocks[0]?.type === 'paragraph' ? rest : makeText(blocks)),
    ] as never)
  }
  return {
    doc,
    text,
    lines,
    change,
    /** Below all others. */
    add: (...blocks: RichText[]) => change(() => add(...blocks)),
    addLine: (words: string) => change(() => add({ type: 'paragraph', content: [{ type: 'text', text: words }] })),
    getText: () =>
      readLines(text)
        .map(({ content }) => content.map(wordsOf).join(''))
        .join('\n'),
    encode: () => Y.encodeStateAsUpdate(doc),
  }
}
