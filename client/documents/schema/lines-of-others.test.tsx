import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { ObservableValue, peek } from '#client/core'
import type { Workspace } from '#contract/lists'
import { openContent } from '#shared/documents/content'
import { openDocument } from '#shared/documents/lines'
import { openTestPage } from '../../testing'
import { DocumentEditor } from '../document-editor'
import { openAlone } from '../testing'
import { sharedIn } from './shared-text'

async function openWriter() {
  const { show } = await openTestPage()
  const doc = openDocument()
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

/** Jonas is writing behind "Three ba", and Mara has the caret within it. */
async function meet(text: string, offset: number) {
  const mara = await openWriter()
  const jonas = await openWriter()
  const tell = (from: Writer, to: Writer) => Y.applyUpdate(to.doc, Y.encodeStateAsUpdate(from.doc))
  const exchange = () => {
    tell(mara, jonas)
    tell(jonas, mara)
  }
  mara.editor.commands.setContent(text)
  exchange()
  const steps = sharedIn(mara.editor.state).undoManager
  steps.stopCapturing()

  jonas.editor.view.focus()
  jonas.putCaret('Three ba', 'Three ba'.length)
  jonas.editor.commands.insertContent('n')
  // His caret is heard of before the letter.
  applyAwarenessUpdate(mara.awareness, encodeAwarenessUpdate(jonas.awareness, [jonas.doc.clientID]), 'sockets')
  mara.putCaret('Three ba', offset)
  return { mara, jonas, steps, exchange }
}

const press = (key: string) => (editor: Editor) => editor.commands.keyboardShortcut(key)
const paste = (words: string) => (editor: Editor) => editor.view.pasteText(words)

test.each<[string, string, number, (editor: Editor) => unknown, string]>([
  ['Enter before it', paragraphs, 0, press('Enter'), 'Agenda||Three bands play|Cups'],
  ['Enter before it, in a list', points, 0, press('Enter'), 'Agenda||Three bands play|Cups'],
  ['Enter within it', paragraphs, 'Three'.length, press('Enter'), 'Agenda|Three| bands play|Cups'],
  ['lines are pasted before it', paragraphs, 0, paste('Hall\nYard\n'), 'Agenda|Hall|Yard|Three bands play|Cups'],
  [
    'lines are pasted before it, and it is a heading',
    '<p>Agenda</p><h1>Three ba</h1><p>Cups</p>',
    0,
    paste('Hall\nYard\n'),
    'Agenda|Hall|Yard|Three bands play|Cups',
  ],
  [
    'lines are pasted before it, the last one into the heading',
    '<p>Agenda</p><h1>Three ba</h1><p>Cups</p>',
    0,
    paste('Hall\nYard: '),
    'Agenda|Hall|Yard: Three bands play|Cups',
  ],
  ['lines are pasted into it', points, 'Three'.length, paste('!\nA\nB'), 'Agenda|Three!|A|B bands play|Cups'],
  ['Backspace before it', paragraphs, 0, press('Backspace'), 'AgendaThree bands play|Cups'],
  ['it becomes a heading', paragraphs, 0, press('Mod-Alt-1'), 'Agenda|Three bands play|Cups'],
  ['it becomes a point of a list', paragraphs, 0, press('Mod-Shift-8'), 'Agenda|Three bands play|Cups'],
  ['it is moved below another point', points, 0, press('Tab'), 'Agenda|Three bands play|Cups'],
  [
    'it is the last line, and becomes a heading',
    '<p>Agenda</p><p>Three ba</p>',
    0,
    press('Mod-Alt-1'),
    'Agenda|Three bands play',
  ],
])(
  'a line in which somebody is writing stays whole: %s, and a step back',
  async (_case, text, offset, change, changed) => {
    const { mara, jonas, exchange } = await meet(text, offset)
    const unchanged = mara.editor.getJSON()
    change(mara.editor)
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

test('what others write in a line stays whole through several steps back and forth', async () => {
  const { mara, jonas, steps, exchange } = await meet(paragraphs, 0)
  // However fast she is.
  steps.captureTimeout = Number.POSITIVE_INFINITY
  const write = (words: string) => {
    exchange()
    jonas.editor.commands.insertContent(words)
    exchange()
  }
  for (const [key, words] of [
    ['Mod-Shift-8', 'ds'],
    ['Mod-Alt-1', ' play'],
    ['Mod-Shift-7', ' loud'],
  ] as const) {
    mara.editor.commands.keyboardShortcut(key)
    write(words)
  }
  for (const [step, words] of [
    ['undo', ' music'],
    ['redo', ' all'],
    ['undo', ' night'],
  ] as const) {
    for (let count = 0; count < 3; count++) mara.editor.commands[step]()
    write(words)
  }
  const expected = 'Agenda|Three bands play loud music all night|Cups'
  expect([mara.lines(), jonas.lines()]).toEqual([expected, expected])
})

test('whoever begins a point of a list goes on in it while somebody else makes another kind of list of it', async () => {
  const { mara, jonas, exchange } = await meet(points.replace('<li><p>Cups</p></li></ul>', '</ul><p>Cups</p>'), 0)
  exchange()
  press('Mod-Shift-7')(mara.editor)
  press('Enter')(jonas.editor)
  exchange()
  jonas.editor.commands.insertContent('Hall')
  exchange()
  const expected = 'Agenda|Three ban|Hall|Cups'
  expect([mara.lines(), jonas.lines()]).toEqual([expected, expected])
})

test('whoever takes back a list, or brings it again, finds each line once, also when somebody else has made lines of it', async () => {
  const { mara, jonas, exchange } = await meet(paragraphs, 0)
  exchange()
  const change = (writer: Writer, key: string) => {
    writer.editor.commands.selectAll()
    press(key)(writer.editor)
    exchange()
  }
  const once = 'Agenda|Three ban|Cups'
  change(jonas, 'Mod-Shift-8')
  change(mara, 'Mod-Shift-8')
  jonas.editor.commands.undo()
  exchange()
  expect([mara.lines(), jonas.lines()]).toEqual([once, once])

  change(jonas, 'Mod-Shift-8')
  jonas.editor.commands.undo()
  exchange()
  change(mara, 'Mod-Alt-1')
  jonas.editor.commands.redo()
  exchange()
  expect([mara.lines(), jonas.lines()]).toEqual([once, once])
})

test('a line that was taken back comes again, also below what somebody else has made a list', async () => {
  const { mara, jonas, exchange } = await meet('<p>Three ba</p>', 'Three ban'.length)
  exchange()
  mara.editor.commands.setTextSelection(1 + 'Three ban'.length)
  mara.editor.commands.keyboardShortcut('Enter')
  mara.editor.commands.insertContent('Cups')
  exchange()
  jonas.editor.commands.keyboardShortcut('Mod-Shift-8')
  exchange()
  const takeBack = () => {
    mara.editor.commands.undo()
    expect(mara.lines()).toBe('Three ban')
  }
  takeBack()
  // As when somebody else moves their caret.
  mara.editor.view.dispatch(mara.editor.state.tr)
  mara.editor.commands.redo()
  expect(mara.lines()).toBe('Three ban|Cups')
  takeBack()
  mara.editor.commands.setTextSelection(3)
  mara.editor.commands.redo()
  exchange()
  // With the line that was offered below the list.
  expect([mara.lines(), jonas.lines()]).toEqual(['Three ban||Cups', 'Three ban||Cups'])
})

type Change = (editor: Editor) => unknown
test.each<[string, string, Change, otherChange?: Change]>([
  ['a list', paragraphs, press('Mod-Shift-8')],
  ['a heading', '<p>Agenda</p><p>Three ba</p>', press('Mod-Alt-1')],
  ['a point of the list above', '<ul><li><p>Agenda</p></li></ul><p>Three ba</p><p>Cups</p>', press('Mod-Shift-8')],
  [
    'lists of several lines',
    '<p>Three ba</p><p>Agenda</p><p>Cups</p>',
    editor => {
      editor.commands.selectAll()
      editor.commands.toggleBulletList()
      editor.commands.setTextSelection(3 + 'Three ban'.length)
    },
  ],
  ['another kind of list, and a line beside it,', points, press('Mod-Shift-7'), press('Mod-Shift-8')],
  ['a line beside its list, and another kind of that,', points, press('Mod-Shift-8'), press('Mod-Shift-7')],
  ['a heading, and a point below another one,', points, press('Mod-Alt-1'), press('Tab')],
  [
    'a heading, and a list of all lines',
    paragraphs,
    press('Mod-Alt-1'),
    editor => {
      editor.commands.selectAll()
      editor.commands.toggleBulletList()
      editor.commands.setTextSelection('Agenda'.length + 6 + 1 + 'Three ban'.length)
    },
  ],
  [
    'a point below another one, and two headings in a row',
    points,
    press('Tab'),
    editor => press('Mod-Alt-1')(editor) && press('Mod-Alt-2')(editor),
  ],
])('a line stays once when two make %s of it at once, and both go on in it', async (_case, text, ...changes) => {
  const [change, otherChange = change] = changes
  const { mara, jonas, exchange } = await meet(text, 'Three ba'.length)
  exchange()
  const server = openContent([Y.encodeStateAsUpdate(mara.doc)], { isMeeting: true })
  const waiting: (() => void)[] = []
  for (const writer of [mara, jonas])
    writer.doc.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin === 'server') return
      waiting.push(() => {
        const added = server.add(update)
        if (!added) return
        for (const each of [mara, jonas])
          if (each !== writer || server.hasWordsPutBack()) Y.applyUpdate(each.doc, added, 'server')
      })
    })
  const settle = () => {
    for (let send = waiting.shift(); send; send = waiting.shift()) send()
  }
  const before = [mara.lines(), jonas.lines()]
  change(mara.editor)
  otherChange(jonas.editor)
  jonas.editor.commands.insertContent('ds')
  settle()
  const once = (before[0] as string).replace('Three ban', 'Three bands')
  expect([mara.lines(), jonas.lines()]).toEqual([once, once])
  expect(jonas.editor.getJSON()).toEqual(mara.editor.getJSON())
  jonas.editor.commands.insertContent(' play')
  settle()
  const whole = once.replace('bands', 'bands play')
  expect([mara.lines(), jonas.lines()]).toEqual([whole, whole])
  // Neither step back brings the former line beside it.
  for (const { editor } of [jonas, mara]) {
    const manager = sharedIn(editor.state).undoManager
    while (manager.undoStack.length > 1) editor.commands.undo()
    settle()
    expect(mara.lines().match(/Three/g)).toHaveLength(1)
  }
  expect(jonas.lines()).toBe(mara.lines())
})

test.each<[string, string, Change, whole: string]>([
  ['makes a heading of its upper half', paragraphs, press('Mod-Alt-1'), 'Agenda|Three bands|Cups'],
  ['makes a list of its upper half', paragraphs, press('Mod-Shift-8'), 'Agenda|Three bands|Cups'],
  ['makes another kind of list', points, press('Mod-Shift-7'), 'Agenda|Three bands|Cups'],
  ['removes its upper half', paragraphs, editor => editor.commands.deleteNode('paragraph'), 'Agenda| bands|Cups'],
])('whoever takes back that they parted a line keeps all of it when somebody else %s', async (_case, text, ...rest) => {
  const [change, whole] = rest
  const { mara, jonas, exchange } = await meet(text, 0)
  jonas.editor.commands.insertContent('ds')
  jonas.putCaret('Agenda', 0)
  exchange()
  applyAwarenessUpdate(mara.awareness, encodeAwarenessUpdate(jonas.awareness, [jonas.doc.clientID]), 'sockets')
  mara.putCaret('Three bands', 'Three'.length)
  press('Enter')(mara.editor)
  exchange()
  jonas.putCaret('Three', 2)
  change(jonas.editor)
  exchange()
  const parted = mara.lines()
  mara.editor.commands.undo()
  exchange()
  expect([mara.lines(), jonas.lines()]).toEqual([whole, whole])
  mara.editor.commands.redo()
  exchange()
  expect([mara.lines(), jonas.lines()]).toEqual([parted, parted])
})

test('points that somebody adds to a list stay in it when its former kind is restored, and the later one again', async () => {
  const { mara, jonas, exchange } = await meet(points, 0)
  exchange()
  press('Mod-Shift-7')(mara.editor)
  exchange()
  press('Enter')(jonas.editor)
  jonas.editor.commands.insertContent('Hall')
  press('Enter')(jonas.editor)
  exchange()
  const expectList = (type: string, ...words: string[]) => {
    for (const { editor } of [mara, jonas]) {
      const list = editor.state.doc.firstChild
      expect([list?.type.name, ...(list?.children ?? []).map(point => point.textContent)]).toEqual([type, ...words])
    }
    expect(mara.lines()).toBe(words.join('|'))
  }
  mara.editor.commands.undo()
  exchange()
  jonas.editor.commands.insertContent('Yard')
  exchange()
  expectList('bulletList', 'Agenda', 'Three ban', 'Hall', 'Yard', 'Cups')
  mara.editor.commands.redo()
  exchange()
  jonas.editor.commands.insertContent('!')
  exchange()
  expectList('orderedList', 'Agenda', 'Three ban', 'Hall', 'Yard!', 'Cups')
})
