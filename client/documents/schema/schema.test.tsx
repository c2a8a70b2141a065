import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import type { Workspace } from '#contract/lists'
import { documentMarks, documentNodes } from '#shared/documents/schema-names'
import { openTestPage } from '../../testing'
import { EditorCommonExtensions } from './common-extensions'
import { findDropPlace, followPlace, goOnBelow, insertPictures } from './pictures'

async function openEditor(content: object[] = []) {
  const { scope } = await openTestPage()
  const element = document.createElement('div')
  document.body.append(element)
  const workspace = { id: 7, uuid: 'minutes', name: 'Minutes' } as Workspace
  const extensions = EditorCommonExtensions({ workspace, scope })
  const editor = new Editor({ element, extensions, content: { type: 'doc', content } })
  onTestFinished(() => {
    editor.destroy()
    element.remove()
  })
  return { editor, element }
}

test('the editor knows exactly what store and server take', async () => {
  const { schema } = (await openEditor()).editor
  const inside = Object.keys(schema.nodes).filter(name => !['doc', 'text'].includes(name))
  expect(inside.sort()).toEqual([...documentNodes].sort())
  expect(Object.keys(schema.marks).sort()).toEqual([...documentMarks].sort())
})

test('what a peer wrote straight into a document neither runs, nor loads, nor covers the page', async () => {
  const script = 'javascript:document.body.dataset.ran=1'
  const style = 'position: fixed; inset: 0; background-image: url(https://evil.example/seen); color: red'
  const paragraph = (type: string, attrs: object) => ({
    type: 'paragraph',
    content: [{ type: 'text', text: type, marks: [{ type, attrs }] }],
  })
  const cell = { type: 'tableCell', attrs: { style }, content: [{ type: 'paragraph' }] }
  const { element } = await openEditor([
    paragraph('link', { href: script, target: '_self' }),
    paragraph('link', { href: ' java\nscript:alert(1)' }),
    paragraph('textStyle', { color: `red; ${style}` }),
    paragraph('highlight', { color: `red; ${style}` }),
    paragraph('commentMark', { commentUuid: 'one', class: 'ui-dialog', style }),
    { type: 'imageBlock', attrs: { src: script } },
    { type: 'imageBlock', attrs: { src: 'data:image/svg+xml,<svg onload="alert(1)"/>' } },
    { type: 'embedLink', attrs: { url: script } },
    { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
  ])
  await expect.poll(() => element.querySelectorAll('td, .tavrik-document-editor__embed a').length).toBe(2)
  const all = [...element.querySelectorAll<HTMLElement>('*')]
  const addresses = all.flatMap(each => [each.getAttribute('href'), each.getAttribute('src')].filter(Boolean))
  expect(addresses.filter(address => !/^https?:/.test(address as string))).toEqual([])
  expect(all.map(each => each.getAttribute('style') ?? '').join()).not.toMatch(/position|inset|url/)
  expect(element.querySelector('td')?.style.color).toBe('red')
  expect(element.querySelector('.ui-dialog')).toBeNull()
})

test('what is typed after a link was embedded stands below it, not in its place', async () => {
  const { editor } = await openEditor([{ type: 'paragraph' }])
  for (const url of ['https://one.example', 'https://two.example'])
    editor.chain().insertContent({ type: 'embedLink', attrs: { url } }).command(goOnBelow).run()
  editor.commands.insertContent('After')
  expect(editor.getJSON().content?.map(({ type }) => type)).toEqual(['embedLink', 'embedLink', 'paragraph'])
  expect(editor.getText()).toContain('After')
})

test.each([
  ['above another', [{ type: 'paragraph' }, { type: 'imageBlock', attrs: { src: '/below.png' } }]],
  ['at the end', [{ type: 'paragraph' }]],
])('what is typed after pictures were pasted %s replaces none', async (_where, content) => {
  const { editor } = await openEditor(content)
  const pictures = ['/one.png', '/two.png'].map(src => ({ type: 'imageBlock', attrs: { src } }))
  editor.commands.setTextSelection(1)
  insertPictures(editor, 1, pictures)
  editor.commands.insertContent('After')
  const below = content.slice(1).map(({ type }) => type)
  expect(editor.getJSON().content?.map(({ type }) => type)).toEqual(['imageBlock', 'imageBlock', 'paragraph', ...below])
})

const picture = { type: 'imageBlock', attrs: { src: '/one.png' } }
const waysToInsert = {
  pastes: (editor: Editor) => insertPictures(editor, editor.state.selection.from, [picture]),
  chooses: (editor: Editor) => editor.chain().insertContent(picture).command(goOnBelow).run(),
}
test.each([
  ['pastes', 'at the end of a line', 'Before|', 'Before|picture|After|Below'],
  ['chooses', 'at the end of a line', 'Before|', 'Before|picture|After|Below'],
  ['pastes', 'within a line', 'Bef|ore', 'Bef|picture|Afterore|Below'],
  ['chooses', 'within a line', 'Bef|ore', 'Bef|picture|Afterore|Below'],
] as const)('whoever %s a picture %s writes on below it', async (way, _where, line, expected) => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const { editor } = await openEditor([paragraph('Before'), paragraph('Below')])
  editor.commands.setTextSelection(1 + line.indexOf('|'))
  waysToInsert[way](editor)
  editor.commands.insertContent('After')
  const lines = editor.getJSON().content?.map(({ type, content }) => {
    const [words] = content ?? []
    return type === 'imageBlock' ? 'picture' : words && 'text' in words ? words.text : ''
  })
  expect(lines?.join('|')).toBe(expected)
})

test.each([
  ['top', ['imageBlock', 'paragraph']],
  ['bottom', ['paragraph', 'imageBlock']],
] as const)('a picture that is dropped on the %s of a line parts no word', async (edge, expected) => {
  const { editor } = await openEditor([{ type: 'paragraph', content: [{ type: 'text', text: 'Pewter' }] }])
  const words = document.createRange()
  words.selectNodeContents(editor.view.dom.firstElementChild as Element)
  const { left, width, [edge]: y } = words.getBoundingClientRect()
  const drop = new MouseEvent('drop', { clientX: left + width / 2, clientY: y + (edge === 'top' ? 2 : -2) })
  insertPictures(editor, findDropPlace(editor.view, drop) as number, [picture])
  expect(editor.getJSON().content?.map(({ type }) => type)).toEqual(expected)
  expect(editor.getText()).toContain('Pewter')
})

test('a picture that arrives late stands above what was typed meanwhile, where it was pasted', async () => {
  const { editor } = await openEditor([{ type: 'paragraph' }])
  editor.commands.setTextSelection(1)
  const place = followPlace(editor, 1)
  editor.commands.insertContent('Caption')
  insertPictures(editor, place.end(), [{ type: 'imageBlock', attrs: { src: '/one.png' } }])
  editor.commands.insertContent('s')
  expect(editor.getJSON().content?.map(({ type }) => type)).toEqual(['imageBlock', 'paragraph'])
  expect(editor.getText()).toContain('Captions')
})

test('a column has its former width again once another one is taken back', async () => {
  const cell = (colwidth: number[] | null) => ({
    type: 'tableCell',
    attrs: { colwidth },
    content: [{ type: 'paragraph' }],
  })
  const { editor } = await openEditor([
    { type: 'table', content: [{ type: 'tableRow', content: [cell(null), cell(null)] }] },
  ])
  const widths = () => [...editor.view.dom.querySelectorAll('td')].map(({ offsetWidth }) => offsetWidth)
  const before = widths()
  const setWidth = (colwidth: number[] | null) =>
    editor.view.dispatch(editor.state.tr.setNodeAttribute(2, 'colwidth', colwidth))
  setWidth([60])
  expect(widths()[0]).toBe(60)
  setWidth(null)
  expect(widths()).toEqual(before)
})
