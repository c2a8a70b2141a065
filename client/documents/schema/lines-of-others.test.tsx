import type { Editor } from '@tiptap/core'
import { yUndoPluginKey } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import { applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { ObservableValue, peek } from '#client/core'
import type { Workspace } from '#contract/lists'
import { fragmentName } from '#shared/documents/content'
import { takeInBesideWords } from '#shared/documents/keep-words'
import { openTestPage } from '../../testing'
import { DocumentEditor } from '../document-editor'
import { openAlone } from '../testing'

async function openWriter() {
  const { show } = await openTestPage()
  const doc = new Y.Doc()
  const synced = openAlone(doc)
  const editor$ = ObservableValue<Editor | null>(null)
  show(
    <DocumentEditor
      workspace={{ id: 7, uuid: 'minutes', name: 'Minutes' } as Workspace}
      synced={synced}
      user={{ id: 1, name: 'Mara', color: '#34c77c' }}
      canEdit$={ObservableValue<boolean | null>(true)}
      editor$={editor$}
    />,
  )
  await expect.poll(() => peek(editor$)).not.toBeNull()
  const editor = peek(editor$) as Editor
  return {
    doc,
    awareness: synced.awareness,
    editor,
    lines() {
      const lines: string[] = []
      editor.state.doc.descendants(node => void (node.isTextblock && lines.push(node.textContent)))
      return lines.join('|').replace(/\|+$/, '')
    },
    putCaret(words: string, offset: number) {
      editor.state.doc.descendants((node, position) => {
        if (node.text === words) editor.commands.setTextSelection(position + offset)
      })
    },
  }
}
type Writer = Awaited<ReturnType<typeof openWriter>>

const paragraphs = '<p>Agenda</p><p>Three ba</p><p>Cups</p>'
const points = '<ul><li><p>Agenda</p></li><li><p>Three ba</p></li><li><p>Cups</p></li></ul>'

test.each([
  ['Enter before it', paragraphs, 0, 'Enter', 'Agenda||Three bands play|Cups'],
  ['Enter before it, in a list', points, 0, 'Enter', 'Agenda||Three bands play|Cups'],
  ['Enter within it', paragraphs, 'Three'.length, 'Enter', 'Agenda|Three| bands play|Cups'],
  ['Backspace before it', paragraphs, 0, 'Backspace', 'AgendaThree bands play|Cups'],
  ['it becomes a heading', paragraphs, 0, 'Mod-Alt-1', 'Agenda|Three bands play|Cups'],
  ['it becomes a point of a list', paragraphs, 0, 'Mod-Shift-8', 'Agenda|Three bands play|Cups'],
  ['it is moved below another point', points, 0, 'Tab', 'Agenda|Three bands play|Cups'],
  [
    'it is the last line, and becomes a heading',
    '<p>Agenda</p><p>Three ba</p>',
    0,
    'Mod-Alt-1',
    'Agenda|Three bands play',
  ],
])(
  'a line in which somebody is writing stays whole: %s, and a step back',
  async (_case, text, offset, key, changed) => {
    const mara = await openWriter()
    const jonas = await openWriter()
    const tell = (from: Writer, to: Writer) =>
      takeInBesideWords(to.doc.getXmlFragment(fragmentName), Y.encodeStateAsUpdate(from.doc), {
        isOurs: ({ client }) => client === to.doc.clientID,
      })
    const exchange = () => {
      tell(mara, jonas)
      tell(jonas, mara)
    }
    mara.editor.commands.setContent(text)
    exchange()
    yUndoPluginKey.getState(mara.editor.state)?.undoManager.clear()

    jonas.editor.view.focus()
    jonas.putCaret('Three ba', 'Three ba'.length)
    jonas.editor.commands.insertContent('n')
    // His caret is heard of before the letter.
    applyAwarenessUpdate(mara.awareness, encodeAwarenessUpdate(jonas.awareness, [jonas.doc.clientID]), 'sockets')
    mara.putCaret('Three ba', offset)
    const unchanged = mara.editor.getJSON()
    mara.editor.commands.keyboardShortcut(key)
    expect(mara.editor.getJSON()).not.toEqual(unchanged)
    jonas.editor.commands.insertContent('ds')
    exchange()
    jonas.editor.commands.insertContent(' play')
    exchange()
    expect([mara.lines(), jonas.lines()]).toEqual([changed, changed])

    mara.editor.commands.undo()
    exchange()
    jonas.editor.commands.insertContent('!')
    exchange()
    const before = changed.endsWith('Cups') ? 'Agenda|Three bands play!|Cups' : 'Agenda|Three bands play!'
    expect([mara.lines(), jonas.lines()]).toEqual([before, before])
  },
)
