import './documents.css'
import type { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { ObservableValue, peek } from '#client/core'
import { holdTypingFor } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { openDocument, readDocument } from '#shared/documents/lines'
import { openText } from '#shared/documents/testing'
import { anEntry } from '#shared/entries/testing'
import { copiedValuesType } from '#shared/text/pasted-lines'
import { compose, sendToBrowser } from '../core/pointer/testing'
import { openTestPage } from '../testing'
import { DocumentEditor } from './document-editor'
import { sharedIn } from './schema/shared-text'
import { markerId } from './schema/write-lines'
import { DocumentEditorLogic, type SyncedDocument } from './sync/document-editor-logic'
import { openAlone } from './testing'
import { EditorOptions } from './toolbar/editor-options'
import { revertTo } from './versions/revert'

async function open(doc = openDocument()) {
  const { show, scope } = await openTestPage({ entries: [anEntry('Logo', { displayString: 'Logo' })] })
  const alone = openAlone(doc)
  const editor$ = ObservableValue<Editor | null>(null)
  const appear = (uuid = 'minutes', synced: SyncedDocument = alone) =>
    show(
      <DocumentEditor
        workspace={{ id: 7, uuid, name: 'Minutes' } as Workspace}
        synced={synced}
        user={{ id: 1, name: 'Mara', color: '#34c77c' }}
        canEdit$={ObservableValue<boolean | null>(true)}
        editor$={editor$}
      />,
    )
  return { scope, appear, editor$ }
}
async function openEditor(): Promise<Editor> {
  const { appear, editor$ } = await open()
  appear()
  await expect.poll(() => peek(editor$)).not.toBeNull()
  return peek(editor$) as Editor
}

async function openWithColleague(line: string) {
  const doc = openDocument()
  const synced = openAlone(doc)
  const { appear, editor$ } = await open()
  appear('minutes', synced)
  await expect.poll(() => peek(editor$)).not.toBeNull()
  const editor = peek(editor$) as Editor
  editor.commands.setContent(`<p>${line}</p>`)
  const theirs = new Awareness(new Y.Doc())
  onTestFinished(() => theirs.destroy())
  function showTheirCaret(at: number): void {
    const place = sharedIn(editor.state).findPlace(1 + at)
    theirs.setLocalState({ user: { name: 'Jonas', color: '#0089d1' }, cursor: { anchor: place, head: place } })
    applyAwarenessUpdate(synced.awareness, encodeAwarenessUpdate(theirs, [theirs.clientID]), 'sockets')
  }
  return { editor, showTheirCaret }
}

test('what is typed while a new document is on its way begins its text', async () => {
  const doc = openDocument()
  const { appear } = await open(doc)
  holdTypingFor('minutes', 'Ag')
  await userEvent.keyboard('enda{Enter}- Cups{Enter}Pri')
  appear()
  await userEvent.keyboard('nters')
  const stored = () => JSON.stringify(readDocument(doc))
  await expect.poll(stored).toMatch(/"Agenda".*listItem.*"Cups".*listItem.*"Printers"/)
})

test('a step back takes what was typed since Enter or since the caret was put there, and it comes back as it was', async () => {
  const { appear, editor$ } = await open()
  appear()
  const written = page.getByRole('textbox', { name: 'Minutes' })
  await written.click()
  const lines = () => [...written.element().children].map(({ textContent }) => textContent)
  const editor = peek(editor$) as Editor
  // However slow the keys come.
  const manager = sharedIn(editor.state).undoManager
  manager.captureTimeout = Number.POSITIVE_INFINITY
  await userEvent.keyboard('Agenda{Enter}Cups{Home}Red {Enter}Small ')
  const all = ['Agenda', 'Red ', 'Small Cups']
  expect(lines()).toEqual(all)
  const steps = [['Agenda', 'Red Cups'], ['Agenda', 'Cups'], ['Agenda']]
  for (const left of steps) {
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(lines()).toEqual(left)
  }
  // With the small letter, as browsers on a Mac tell of it.
  const restore = () =>
    written
      .element()
      .dispatchEvent(
        new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }),
      )
  for (const _ of steps) restore()
  expect(lines()).toEqual(all)
  restore()
  expect(lines()).toEqual(all)
})

const write = (at: number, words: string) => (editor: Editor) => editor.commands.insertContentAt(at, words)
const remove = (from: number, to: number) => (editor: Editor) => editor.commands.deleteRange({ from, to })
const makeHeading = (editor: Editor) => editor.commands.setHeading({ level: 1 })
const takeBack = (editor: Editor) => editor.commands.undo()

test.each<[string, ((editor: Editor) => unknown)[]]>([
  ['words came back in it', [write(5, ' for us'), remove(5, 12), takeBack, remove(5, 6)]],
  ['words came back in a heading', [makeHeading, write(5, ' for us'), remove(5, 12), takeBack, remove(5, 6)]],
  ['a letter comes back behind words that came back', [write(1, 'Our '), remove(5, 6), makeHeading]],
])('whoever writes alone takes all back and finds the line as it was, also after %s', async (_case, changes) => {
  const editor = await openEditor()
  const steps = sharedIn(editor.state).undoManager
  editor.commands.insertContent('Cups')
  for (const change of changes) {
    steps.stopCapturing()
    change(editor)
  }
  const changed = editor.getJSON()
  while (steps.undoStack.length > 1) editor.commands.undo()
  expect(editor.getJSON().content?.[0]).toMatchObject({ type: 'paragraph', content: [{ text: 'Cups' }] })
  while (steps.redoStack.length) editor.commands.redo()
  expect(editor.getJSON()).toEqual(changed)
})

test('going back to a version is a step that can be taken back: words stood twice, and the newer ones were lost', async () => {
  const editor = await openEditor()
  const steps = sharedIn(editor.state).undoManager
  const read = () => editor.getText().trim()
  editor.commands.insertContent('Doors open at 18:30')
  const version = Y.encodeStateAsUpdate(steps.doc)
  steps.stopCapturing()
  remove(15, 20)(editor)
  write(15, '19:00')(editor)
  steps.stopCapturing()
  revertTo(steps.doc, version)
  expect(read()).toBe('Doors open at 18:30')
  editor.commands.undo()
  expect(read()).toBe('Doors open at 19:00')
  editor.commands.redo()
  expect(read()).toBe('Doors open at 18:30')
})

test('what is copied reads elsewhere as it did, and arrives whole in any text, but for what colleagues said about it', async () => {
  const words = (text: string, ...marks: object[]) => ({ type: 'text', text, marks })
  const paragraph = (...content: object[]) => ({ type: 'paragraph', content })
  const row = (...cells: string[]) => ({
    type: 'tableRow',
    content: cells.map(cell => ({ type: 'tableCell', content: [paragraph(words(cell))] })),
  })
  const logo = { type: 'badge', attrs: { type: 'entry', uuid: 'Logo', listId: '1' } }
  const comment = { type: 'commentMark', attrs: { commentUuid: 'one', message: 'Too dear?' } }
  const point = (...content: object[]) => ({ type: 'listItem', content: [paragraph(...content)] })
  const content = [
    { type: 'bulletList', content: [point(words('Ask '), logo), point(words('Order cups', comment))] },
    { type: 'table', content: [row('Who', 'What'), row('Jonas', 'Menu')] },
    paragraph(words('Today', { type: 'textStyle', attrs: { color: '#0089d1' } })),
  ]
  const editor = await openEditor()
  editor.commands.setContent({ type: 'doc', content })
  const before = editor.getJSON()
  await expect.element(page.getByRole('button', { name: 'Logo' })).toBeVisible()

  const clipboardData = new DataTransfer()
  const press = (name: string, into = editor) =>
    into.view.dom.dispatchEvent(new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }))
  editor.commands.selectAll()
  press('cut')
  expect(clipboardData.getData('text/plain')).toBe('- Ask Logo\n- Order cups\n\nWho\tWhat\nJonas\tMenu\n\nToday')
  expect(clipboardData.getData('text/html')).toMatch(/Ask <span[^>]*>Logo</)
  expect(clipboardData.getData('text/html')).not.toContain('Too dear?')
  expect(editor.getText().trim()).toBe('')
  press('paste')
  const withoutMessage = (json: object) => JSON.parse(JSON.stringify(json).replace('"Too dear?"', 'null'))
  expect(editor.getJSON()).toEqual(withoutMessage(before))

  const other = await open()
  other.appear('agenda')
  await expect.poll(() => peek(other.editor$)).not.toBeNull()
  press('paste', peek(other.editor$) as Editor)
  const withoutComment = JSON.parse(JSON.stringify(before).replace(/,"marks":\[{"type":"commentMark".*?}}\]/, ''))
  expect(peek(other.editor$)?.getJSON()).toEqual(withoutComment)
})

test.each([
  [
    'a text of ours',
    'data-copied-from=""',
    [
      ['imageBlock'],
      ['paragraph', 'The plan'],
      ['imageBlock'],
      ['paragraph', 'Doors open'],
      ['imageBlock'],
      ['bulletList', 'Cups'],
      ['paragraph'],
    ],
  ],
  ['another page', '', [['paragraph', 'Plain']]],
])('pictures come along out of %s', async (_case, origin, expected) => {
  const editor = await openEditor()
  const clipboardData = new DataTransfer()
  const picture = '<img src="/api/v1/files/abc">'
  clipboardData.setData('text/plain', 'Plain')
  clipboardData.setData(
    'text/html',
    `<p ${origin} data-pm-slice="1 1 []">${picture}The plan${picture}Doors open</p><p>${picture}</p><ul><li><p>Cups</p></li></ul>`,
  )
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  const lines = editor.state.doc.children.map(node => [node.type.name, node.textContent].filter(Boolean))
  expect(lines).toEqual(expected)
})

test.each([
  [
    'a spreadsheet',
    {
      'text/html': '<style>td {}</style><table><tr><td>Milk<td><b>2</b><tr><td>Bread<br>and rolls<td></table>',
      'text/plain': 'Milk\t2\r\n"Bread\nand rolls"\t\r\n',
    },
    '<table><tbody><tr><td><p>Milk</p></td><td><p>2</p></td></tr><tr><td><p>Bread</p><p>and rolls</p></td><td><p></p></td></tr></tbody></table><p></p>',
  ],
  [
    'a column of a table of ours',
    { 'text/plain': '"Bread\nand rolls"\n"""Milk"""', [copiedValuesType]: '{"values":[{},{}]}' },
    '<p>Bread</p><p>and rolls</p><p>"Milk"</p>',
  ],
])('cells are pasted out of %s without its quotes', async (_case, copied, expected) => {
  const editor = await openEditor()
  const clipboardData = new DataTransfer()
  for (const [type, data] of Object.entries(copied)) clipboardData.setData(type, data)
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  const withoutLooks = editor
    .getHTML()
    .replace(/<colgroup>.*?<\/colgroup>| (?:style|class|colspan|rowspan)="[^"]*"/g, '')
  expect(withoutLooks).toBe(expected)
})

async function openSynced() {
  const { scope, appear, editor$ } = await open()
  const bus = scope.service('ApplicationEventBus')
  const synced = DocumentEditorLogic(
    {
      TavrikStore: scope.service('TavrikStore'),
      ApplicationEventBus: bus,
      ToastService: scope.service('ToastService'),
    },
    { workspace: { id: 7 }, canEdit: () => false },
  )
  appear('minutes', synced)
  await expect.poll(() => peek(editor$)).not.toBeNull()
  await page.getByRole('textbox', { name: 'Minutes' }).click()
  const hear = (update: Uint8Array) => bus.emit('tavrik-document-update-7', { workspaceId: 7, update })
  return { synced, editor: peek(editor$) as Editor, hear }
}

test('while others write, the caret stays where it was put last, and one step back takes all that was just written', async () => {
  const { synced, editor, hear } = await openSynced()
  const theirs = openText()
  async function writeElsewhere(words: string): Promise<void> {
    Y.applyUpdate(theirs.doc, Y.encodeStateAsUpdate(synced.doc))
    const countWords = () => editor.getText().split(words).length
    const before = countWords()
    hear(theirs.addLine(words))
    await expect.poll(countWords).toBe(before + 1)
    // Their caret moves as well.
    editor.view.dispatch(editor.state.tr)
  }
  await writeElsewhere('Cups plates')
  const line = [...editor.view.dom.querySelectorAll('p')].find(({ textContent }) => textContent === 'Cups plates')
  getSelection()?.collapse(line?.firstChild ?? null, 'Cups '.length)
  for (const letter of 'and ') {
    await writeElsewhere('Spoons')
    editor.commands.insertContent({ type: 'text', text: letter })
  }
  expect(editor.getText()).toContain('Cups and plates')
  editor.commands.undo()
  expect(editor.getText()).toContain('Cups plates')
})

test('a word that is being composed stands there once when a colleague writes before it, and parts its line', async () => {
  const { synced, editor, hear } = await openSynced()
  editor.commands.insertContent('Monday ')
  const theirs = openText()
  // As editors do it: what others type at the end of a line stays above the next one.
  theirs.doc.clientID = markerId
  Y.applyUpdate(theirs.doc, Y.encodeStateAsUpdate(synced.doc))
  await compose('か')
  await compose('かん')
  theirs.text.insert(1, 'On ')
  theirs.text.insertEmbed(1 + 'On '.length, new Y.XmlElement('line'))
  hear(theirs.encode())
  hear(theirs.addLine('Below'))
  await compose('かんじ')
  expect(editor.getText()).toContain('Monday かんじ')
  await sendToBrowser('Input.insertText', { text: '漢字' })
  await expect.poll(() => editor.getText({ blockSeparator: '|' })).toBe('On |Monday 漢字|Below')
})

test('what was selected by keys a moment ago stays selected when the caret of somebody else comes', async () => {
  const { editor, showTheirCaret } = await openWithColleague('Opening words')
  editor.commands.focus('end')
  await expect.poll(() => getSelection()?.anchorOffset).toBe('Opening words'.length)

  for (const [at, [start, end]] of [
    [2, [0, 7]],
    [5, [7, 7]],
  ] as const) {
    // As a key does it: the browser tells of it later.
    const text = (offset: number) => {
      const { node, offset: inside } = editor.view.domAtPos(1 + offset)
      return [node, inside] as const
    }
    getSelection()?.setBaseAndExtent(...text(start), ...text(end))
    showTheirCaret(at)
    expect(editor.view.dom.querySelector('.ui-peer')).not.toBeNull()
    const { from, to } = editor.state.selection
    expect([from - 1, to - 1]).toEqual([start, end])
  }
})

test('a line that the browser itself begins, as on phones, is empty also where a colleague has the caret', async () => {
  const { editor, showTheirCaret } = await openWithColleague('Cups')
  showTheirCaret('Cups'.length)
  await expect.poll(() => editor.view.dom.querySelector('.ui-peer')).not.toBeNull()
  editor.commands.focus('end')
  await expect.poll(() => getSelection()?.anchorOffset).toBe('Cups'.length)
  document.execCommand('insertParagraph')
  await expect.poll(() => editor.getHTML()).toBe('<p>Cups</p><p></p>')
})

test('the caret stays at the end of its line when others begin one above, or write into the same', async () => {
  const doc = openDocument()
  const { appear, editor$ } = await open(doc)
  appear()
  await expect.poll(() => peek(editor$)).not.toBeNull()
  const editor = peek(editor$) as Editor
  editor.commands.setContent('<p>Act one</p><p>Who is there?</p><p></p>')
  editor.commands.focus('end')
  const theirs = openText()
  function elsewhere(change: () => void): void {
    Y.applyUpdate(theirs.doc, Y.encodeStateAsUpdate(doc))
    change()
    Y.applyUpdate(doc, theirs.encode())
  }
  const lineOf = (index: number) => theirs.lines()[index] as ReturnType<typeof theirs.lines>[number]
  const lines = () => [...editor.view.dom.querySelectorAll('p')].map(({ textContent }) => textContent)

  elsewhere(() => theirs.text.insertEmbed(lineOf(1).at - 1, new Y.XmlElement('line')))
  editor.commands.insertContent('Me')
  expect(lines()).toEqual(['Act one', '', 'Who is there?', 'Me'])

  editor.commands.splitBlock()
  elsewhere(() => lineOf(4).insert(0, 'O'))
  elsewhere(() => lineOf(4).insert(1, 'r '))
  editor.commands.insertContent('you')
  expect(lines()).toEqual(['Act one', '', 'Who is there?', 'Me', 'Or you'])

  // Behind a line in which somebody is writing, a new one leaves their words together.
  const write = (index: number, words: string) => elsewhere(() => lineOf(index).insert(lineOf(index).length, words))
  editor.commands.focus(editor.state.doc.content.size - 'Or you'.length - 3)
  write(3, ' t')
  write(3, 'oo')
  editor.commands.splitBlock()
  editor.commands.insertContent('Ha')
  // Behind one's own words the caret stays with them.
  write(4, '!')
  editor.commands.insertContent('mlet')
  expect(lines()).toEqual(['Act one', '', 'Who is there?', 'Me too', 'Hamlet!', 'Or you'])
  // A step back leads to another line, and there it stays.
  editor.commands.setTextSelection(1 + 'Act'.length)
  sharedIn(editor.state).undoManager.stopCapturing()
  editor.commands.insertContent(' number')
  editor.commands.focus('end')
  write(5, ' ')
  editor.commands.undo()
  write(5, 'all')
  editor.commands.insertContent('s')
  expect(lines()).toEqual(['Acts one', '', 'Who is there?', 'Me too', 'Hamlet!', 'Or you all'])
  editor.commands.focus('end')

  // Whose line is taken away goes on beside it.
  editor.commands.splitBlock()
  elsewhere(() => theirs.text.delete(lineOf(6).at - 1, 1))
  expect(editor.state.selection.$head.parent.isTextblock).toBe(true)
})

test.each<[string, presses: [on: string | null, side: 'left' | 'right', how?: MouseEventInit][], expected: string[]]>([
  ['left of a line', [['Agenda', 'left']], ['!Agenda', 'Cups']],
  ['right of a line', [['Agenda', 'right']], ['Agenda!', 'Cups']],
  ['below the last line', [[null, 'left']], ['Agenda', 'Cups!']],
  [
    'with Shift',
    [
      ['Agenda', 'right'],
      ['Cups', 'right', { shiftKey: true }],
    ],
    ['Agenda!'],
  ],
  [
    'on the way',
    [
      ['Agenda', 'left'],
      ['Agenda', 'right', { buttons: 1 }],
    ],
    ['!', 'Cups'],
  ],
])('a press in the margin puts the caret there, or selects: %s', async (_case, presses, expected) => {
  const editor = await openEditor()
  editor.commands.setContent('<p>Agenda</p><p>Cups</p>')
  const paper = editor.view.dom.parentElement as Element
  const around = paper.getBoundingClientRect()
  for (const [words, side, how] of presses) {
    const line = [...editor.view.dom.children].find(({ textContent }) => textContent === words)
    const { top, height } = line?.getBoundingClientRect() ?? { top: around.bottom - 4, height: 0 }
    const place = { clientX: around[side] + (side === 'left' ? 3 : -3), clientY: top + height / 2 }
    const type = how?.buttons ? 'mousemove' : 'mousedown'
    paper.dispatchEvent(new MouseEvent(type, { ...place, ...how, bubbles: true }))
  }
  document.dispatchEvent(new MouseEvent('mouseup'))
  await userEvent.keyboard('!')
  expect([...editor.view.dom.children].map(({ textContent }) => textContent)).toEqual(expected)
})

test('two who begin in the same empty line at once both keep their words, once', async () => {
  const docs = [openDocument(), openDocument()] as const
  const writers: Editor[] = []
  for (const doc of docs) {
    const { appear, editor$ } = await open(doc)
    appear()
    await expect.poll(() => peek(editor$)).not.toBeNull()
    writers.push(peek(editor$) as Editor)
  }
  const [mara, jonas] = writers as [Editor, Editor]
  function exchange(): void {
    const [first, second] = docs.map(doc => Y.encodeStateAsUpdate(doc)) as [Uint8Array, Uint8Array]
    Y.applyUpdate(docs[1], first)
    Y.applyUpdate(docs[0], second)
  }
  mara.chain().insertContent('Agenda').splitBlock().run()
  exchange()
  for (const writer of writers) writer.commands.focus('end')
  // Each types on before hearing what became of the other's first words.
  for (const [hers, his] of ['AX', 'BY', 'CZ']) {
    mara.commands.insertContent(hers as string)
    jonas.commands.insertContent(his as string)
    exchange()
  }
  expect(mara.getText()).toBe(jonas.getText())
  expect(mara.getText()).toMatch(/^Agenda\s+(ABCXYZ|XYZABC)$/)
})

test('whoever takes back a row or a list leaves what others have written there', async () => {
  const doc = openDocument()
  const { appear, editor$ } = await open(doc)
  appear()
  await expect.poll(() => peek(editor$)).not.toBeNull()
  const editor = peek(editor$) as Editor
  const step = (change: () => unknown) => {
    sharedIn(editor.state).undoManager.stopCapturing()
    change()
  }
  const theirs = openText()
  function writeElsewhere(words: string, findText = (): Y.XmlText => theirs.text): void {
    Y.applyUpdate(theirs.doc, Y.encodeStateAsUpdate(doc))
    const text = findText()
    text.insert(text.length, words)
    Y.applyUpdate(doc, theirs.encode())
  }
  const findLastCell = () => {
    const [table] = (theirs.text.toDelta() as { insert: unknown }[]).flatMap(({ insert }) =>
      insert instanceof Y.XmlElement && insert.nodeName === 'table' ? insert : [],
    )
    const row = table?.get(table.length - 1) as Y.XmlElement
    return (row.get(row.length - 1) as Y.XmlElement).get(0) as Y.XmlText
  }
  step(() => editor.commands.insertTable({ rows: 1, cols: 2, withHeaderRow: false }))
  step(() => editor.commands.addRowAfter())
  const rows = () => editor.view.dom.querySelectorAll('tr').length
  editor.commands.undo()
  expect(rows()).toBe(1)
  step(() => editor.commands.addRowAfter())
  writeElsewhere('Cups', findLastCell)
  // What is added to all rows goes from all of them.
  const cells = () => editor.view.dom.querySelectorAll('td').length
  step(() => editor.commands.addColumnAfter())
  expect(cells()).toBe(6)
  editor.commands.undo()
  expect(cells()).toBe(4)
  editor.commands.undo()
  expect([rows(), editor.getText()]).toEqual([2, expect.stringContaining('Cups')])
  const cups = editor.view.dom.querySelector('tr:last-child td:last-child p') as Element
  const below = editor.state.doc.resolve(editor.view.posAtDOM(cups, 0)).after()
  step(() => editor.commands.insertContentAt(below, { type: 'imageBlock', attrs: { src: '/one.png' } }))
  expect(JSON.stringify(editor.getJSON())).toContain('imageBlock')
  editor.commands.undo()
  expect(JSON.stringify(editor.getJSON())).not.toContain('imageBlock')

  step(() => editor.chain().focus('end').toggleBulletList().run())
  writeElsewhere('Plates')
  // With another kind of list, their words come back as if they were written here.
  step(() => editor.commands.toggleOrderedList())
  editor.commands.undo()
  expect(editor.getText()).toContain('Plates')
  editor.commands.undo()
  expect(editor.getText()).toContain('Plates')
})

test.each<[string, (editor: Editor) => unknown]>([
  ['a column', editor => editor.commands.addColumnAfter()],
  ['a line', editor => editor.commands.splitBlock()],
  [
    'a picture',
    ({ commands, state }) =>
      commands.insertContentAt(state.selection.$from.after(), { type: 'imageBlock', attrs: { src: '/one.png' } }),
  ],
])('in a table that others have written, whoever adds %s takes it back', async (_case, add) => {
  const docs = [openDocument(), openDocument()] as const
  const openEditor = async (doc: Y.Doc) => {
    const { appear, editor$ } = await open(doc)
    appear()
    await expect.poll(() => peek(editor$)).not.toBeNull()
    return peek(editor$) as Editor
  }
  const theirs = await openEditor(docs[0])
  theirs.commands.setContent('<table><tr><td><p>Cups</p></td><td><p>Plates</p></td></tr></table><p>Below</p>')
  Y.applyUpdate(docs[1], Y.encodeStateAsUpdate(docs[0]))
  const editor = await openEditor(docs[1])
  const before = editor.getJSON()
  // Behind "Cups".
  editor.commands.setTextSelection(4 + 'Cups'.length)
  add(editor)
  expect(editor.getJSON()).not.toEqual(before)
  editor.commands.undo()
  expect(editor.getJSON()).toEqual(before)
})

test.each([
  ['a list', '1. ', 'May'],
  ['a heading', '# ', '1'],
])('whoever takes back that the line became %s goes on behind what they typed', async (_case, typed, next) => {
  const { appear, editor$ } = await open()
  appear()
  await page.getByRole('textbox', { name: 'Minutes' }).click()
  const editor = peek(editor$) as Editor
  await userEvent.keyboard(typed)
  expect(editor.getText()).not.toContain(typed)
  await userEvent.keyboard('{Control>}z{/Control}')
  await userEvent.keyboard(next)
  expect(editor.getText().trim()).toBe(typed + next)
})

test.each([
  ['down', 'start', 'ArrowDown'],
  ['up', 'end', 'ArrowUp'],
] as const)('keys select %s past a table', async (_case, from, key) => {
  const editor = await openEditor()
  editor.commands.setContent('<p>Above</p><table><tr><td><p>Cups</p></td></tr></table><p>Below</p>')
  editor.commands.focus(from)
  await userEvent.keyboard(`{Shift>}${`{${key}}`.repeat(4)}{/Shift}`)
  const { doc, selection } = editor.state
  expect(doc.textBetween(selection.from, selection.to, ' ')).toBe('Above Cups Below')
})

test('a picture that was cut and pasted stays when its author goes on typing', async () => {
  const editor = await openEditor()
  editor.commands.setContent('<img src="/one.png"><p>Cups</p><p>Plates</p>')
  const clipboardData = new DataTransfer()
  const press = (name: string) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }))
  editor.commands.setNodeSelection(0)
  press('cut')
  editor.commands.setTextSelection(1 + 'Cups'.length)
  press('paste')
  editor.commands.insertContent('Green')
  const lines = editor.getJSON().content?.map(({ type }) => type)
  expect([lines, editor.getText({ blockSeparator: ' ' }).trim()]).toEqual([
    ['paragraph', 'imageBlock', 'paragraph', 'paragraph'],
    expect.stringMatching(/^Cups +Green Plates$/),
  ])
})

test('a whole text with a table becomes a list, and lines again', async () => {
  const { scope, appear, editor$ } = await open()
  appear()
  await expect.poll(() => peek(editor$)).toBeTruthy()
  const editor = peek(editor$) as Editor
  editor.commands.setContent('<p>Cups</p><table><tr><td><p>Yard</p></td></tr></table><p>Plates</p><p></p>')
  const before = editor.getJSON()
  const option = EditorOptions.find(({ titleTranslateId }) => titleTranslateId === 'RICH_TEXT_EDITOR.BULLET_LIST')
  const press = () => {
    editor.commands.selectAll()
    option?.action({ editor, scope, button: editor.view.dom, workspace: {} as Workspace })
  }
  press()
  expect(editor.getJSON().content?.map(({ type }) => type)).toEqual(['bulletList', 'paragraph'])
  press()
  expect(editor.getJSON()).toEqual(before)
})

test('a table stays as it is when the caret comes into it', async () => {
  const editor = await openEditor()
  const rows = [
    ['Room', 'Who'],
    ['Yard', 'Ann'],
  ].map(row => `<tr>${row.map(cell => `<td><p>${cell}</p></td>`).join('')}</tr>`)
  editor.commands.setContent(`<p>Rooms</p><table>${rows.join('')}</table>`)
  editor.commands.focus('start')
  const tops = () => [...editor.view.dom.querySelectorAll('td > p')].map(cell => cell.getBoundingClientRect().top)
  const before = tops()
  await page.getByText('Ann').click()
  await expect.poll(() => editor.view.dom.querySelectorAll('[class*=-row-grip]').length).toBe(2)
  expect(tops()).toEqual(before)
})
