/** An editor's document, for tests. */
import * as Y from 'yjs'

export function openText(content?: Uint8Array) {
  const doc = new Y.Doc()
  if (content) Y.applyUpdate(doc, content)
  const fragment = doc.getXmlFragment('default')
  const lines = () => fragment.toArray().map(paragraph => (paragraph as Y.XmlElement).get(0) as Y.XmlText)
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
  return {
    doc,
    lines,
    change,
    addLine: (text: string) =>
      change(() => {
        const paragraph = new Y.XmlElement('paragraph')
        paragraph.insert(0, [new Y.XmlText(text)])
        fragment.push([paragraph])
      }),
    getText: () => lines().map(String).join('\n'),
    encode: () => Y.encodeStateAsUpdate(doc),
  }
}
