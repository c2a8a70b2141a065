import { expect, test } from 'vitest'
import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { emptyContent, openContent } from './content'
import { convertFormer } from './former'
import { openDocument } from './lines'

function write(
  name: string,
  attributes: Record<string, unknown>,
  ...children: (Y.XmlElement | string)[]
): Y.XmlElement {
  const element = new Y.XmlElement(name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value as string)
  element.insert(
    0,
    children.map(child => (typeof child === 'string' ? new Y.XmlText(child) : child)),
  )
  return element
}
const line = (words: string) => write('paragraph', {}, words)
const point = (...blocks: Y.XmlElement[]) => write('listItem', {}, ...blocks)

test('a document of the former kind says the same afterwards, and goes on from there', () => {
  const doc = new Y.Doc()
  doc
    .getXmlFragment('default')
    .push([
      write('heading', { level: 1 }, 'Agenda'),
      write(
        'bulletList',
        {},
        point(line('Milk'), write('orderedList', { start: 3 }, point(line('Cups')))),
        point(line('Tea')),
      ),
      write('orderedList', { start: 1 }, point(line('One'), line('below it'))),
      write('table', {}, write('tableRow', {}, write('tableHeader', { colspan: 2 }, line('Who')))),
      write('imageBlock', { src: '/one.png' }),
      line(''),
    ])
  const former = Y.encodeStateAsUpdate(doc)
  const device = new Y.Doc()
  Y.applyUpdate(device, former)

  const words = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const pointOf = (...content: object[]) => ({ type: 'listItem', content })
  const expected = [
    { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Agenda' }] },
    {
      type: 'bulletList',
      attrs: {},
      content: [
        pointOf(words('Milk'), { type: 'orderedList', attrs: { start: 3 }, content: [pointOf(words('Cups'))] }),
        pointOf(words('Tea')),
      ],
    },
    { type: 'orderedList', attrs: { start: 1 }, content: [pointOf(words('One'), words('below it'))] },
    {
      type: 'table',
      content: [
        { type: 'tableRow', content: [{ type: 'tableHeader', attrs: { colspan: 2 }, content: [words('Who')] }] },
      ],
    },
    { type: 'imageBlock', attrs: { src: '/one.png' } },
    { type: 'paragraph' },
  ]
  const converted = convertFormer(former)
  expect(openContent([converted]).read().json.content).toEqual(expected)
  expect(convertFormer(converted)).toEqual(converted)
  // A device that has the former one gets the change like any other.
  Y.applyUpdate(device, Y.diffUpdate(converted, Y.encodeStateVector(device)))
  expect(openContent([Y.encodeStateAsUpdate(device)]).read().json.content).toEqual(expected)
})

test('of two comments on the same words none is lost', () => {
  const doc = new Y.Doc()
  const comments = ['Too dear?', 'Who pays?'].map((message, index) => ({ commentUuid: `comment ${index}`, message }))
  const words = new Y.XmlText('Cups')
  const paragraph = new Y.XmlElement('paragraph')
  doc.getXmlFragment('default').push([paragraph])
  paragraph.insert(0, [words])
  words.format(0, 4, { 'commentMark--aaaaaaaa': comments[0] })
  words.format(0, 2, { 'commentMark--bbbbbbbb': comments[1] })
  const { json } = openContent([convertFormer(Y.encodeStateAsUpdate(doc))]).read()
  const commentsOn = (part: RichText) => new Set((part.marks ?? []).map(({ attrs }) => attrs))
  const parts = json.content?.[0]?.content ?? []
  expect(parts.map(part => [part.text, commentsOn(part)])).toEqual([
    ['Cu', new Set(comments)],
    ['ps', new Set(comments.slice(0, 1))],
  ])
})

test('what was written without a connection into a document of the former kind stands below the text', () => {
  const doc = new Y.Doc()
  doc.getXmlFragment('default').push([line('Agenda')])
  const former = Y.encodeStateAsUpdate(doc)
  const away = new Y.Doc()
  Y.applyUpdate(away, former)
  const blocks = away.getXmlFragment('default')
  const wordsOf = (index: number) => (blocks.get(index) as Y.XmlElement).get(0) as Y.XmlText
  const converted = convertFormer(former)
  const server = openContent([converted], { isMeeting: true })
  const device = openContent([converted])
  const type = (index: number, words: string) => wordsOf(index).insert(wordsOf(index).length, words)
  for (const change of [
    () => type(0, ' for'),
    () => type(0, ' all'),
    // Enter, also above all others.
    () => blocks.insert(1, [line('Milk')]),
    () => blocks.insert(0, [line('Tea'), write('imageBlock', { src: '/one.png' })]),
    () => type(3, ' and cups'),
  ]) {
    const before = Y.encodeStateVector(away)
    away.transact(change)
    const update = Y.encodeStateAsUpdate(away, before)
    // There it waits, and people write on.
    device.add(update)
    server.add(update)
  }
  expect(device.read().text).toBe('Agenda')
  const { text, json } = server.read()
  expect(text).toBe('Agenda\n for all\nMilk and cups\n\nTea')
  expect(json.content?.[3]).toMatchObject({ type: 'imageBlock', attrs: { src: '/one.png' } })
  expect(server.hasWordsPutBack()).toBe(true)
})

test('an editor of the former kind takes no document away', () => {
  const server = openContent([convertFormer(emptyContent)], { isMeeting: true })
  const left = openDocument()
  const fragment = left.getXmlFragment('default')
  fragment.delete(0, fragment.length)
  expect(() => server.add(Y.encodeStateAsUpdate(left))).toThrow('A document has one text')
})
