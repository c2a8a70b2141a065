import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate, removeAwarenessStates } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { type DocumentUpdate, maxDocumentBytes } from '#contract/documents'
import { fromBase64, toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { startServer } from '../testing'
import { presence } from './presence'
import restedDocuments, { whenRested } from './rested-documents.service'
import { openDocument } from './testing'

type Text = ReturnType<typeof openText>

/** One at the end, the next at the beginning: none of them joins another one. */
function writeLetters(text: Text, count: number): void {
  const line = text.lines()[0]
  for (let at = 0; at < count; at++) line?.insert(at % 2 ? 0 : line.length, 'a')
}

/** As the library writes it: no text, and of one writer so many deleted letters. Making them in a document takes minutes. */
function deleteEverySecond(writer: number, count: number): Uint8Array {
  const bytes = [0, 1]
  function add(number: number): void {
    for (; number > 127; number = Math.floor(number / 128)) bytes.push((number & 127) | 128)
    bytes.push(number)
  }
  add(writer)
  add(count)
  for (let at = 0; at < count; at++) {
    add(100 + 2 * at)
    add(1)
  }
  return Uint8Array.from(bytes)
}

test.each<[string, (text: Text) => Uint8Array | string]>([
  ['no base64', () => '§§'],
  ['other bytes', () => Uint8Array.of(9, 9, 9)],
  ['half an update', text => text.addLine('Second line').slice(0, 30)],
  ['another fragment', ({ doc, change }) => change(() => doc.getMap('hidden').set('a', 1))],
  [
    'something that no editor reads',
    ({ doc, change }) => change(() => doc.getXmlFragment('default').push([new Y.Map() as never])),
  ],
  [
    'a block that no editor knows',
    ({ text, change }) => change(() => text.insertEmbed(0, new Y.XmlElement('hologram'))),
  ],
  [
    'text beside the blocks',
    ({ doc, change }) => change(() => doc.getXmlFragment('default').push([new Y.XmlText('loose') as never])),
  ],
  [
    'a table too wide for every editor',
    ({ text, change }) =>
      change(() => {
        const cell = new Y.XmlElement<{ colspan: number }>('tableCell')
        cell.setAttribute('colspan', 1e9)
        const parents = ['tableRow', 'table'].reduce(
          (child: Y.XmlElement, name) => {
            const parent = new Y.XmlElement(name)
            parent.insert(0, [child])
            return parent
          },
          cell as unknown as Y.XmlElement,
        )
        text.insertEmbed(0, parents)
      }),
  ],
  ['a mark that no editor knows', text => text.change(() => text.lines()[0]?.format(0, 3, { glow: {} }))],
  ['what builds on unsaved text', text => text.addLine('Dropped') && text.addLine('Later')],
  [
    'what thousands began at one place',
    () => Y.mergeUpdates(Array.from({ length: 3000 }, () => openText().addLine('x'))),
  ],
  ['too much', text => text.addLine('a'.repeat(maxDocumentBytes))],
  ['more parts than people write in years', text => text.change(() => writeLetters(text, 210_000))],
  [
    'what takes a long text apart letter by letter',
    text => Y.mergeUpdates([text.addLine('a'.repeat(500_000)), deleteEverySecond(text.doc.clientID, 220_000)]),
  ],
])('%s is refused, and the text stays', async (_case, make) => {
  const { ask, workspaceId, getContent } = await openDocument()
  const text = openText()
  await ask('PUT documents/:workspaceId', { update: toBase64(text.addLine('Agenda')) }, { workspaceId })
  const before = getContent()
  const made = make(text)
  // That can take seconds, after which the server has closed the kept connection: this is noticed only in between.
  await new Promise(resolve => setTimeout(() => setImmediate(resolve)))
  const answer = await ask(
    'PUT documents/:workspaceId',
    { update: typeof made === 'string' ? made : toBase64(made) },
    { workspaceId },
  )
  expect(answer).toMatchObject({ error: { statusCode: 400 } })
  expect(getContent()).toEqual(before)
  const next = openText(before)
  await ask('PUT documents/:workspaceId', { update: toBase64(next.addLine('Next')) }, { workspaceId })
  expect(openText(getContent()).getText()).toBe('Agenda\nNext')
})

test('a long document is read whole, also in JSON, and a device hears what it lacks of it', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-documents-'))
  const { ask, workspaceId, token, url, listen } = await openDocument(await startServer({ data }))
  const text = openText()
  text.addLine('Agenda')
  text.addLine('x'.repeat(300_000))
  const update = toBase64(text.encode())
  await ask('PUT documents/:workspaceId', { update }, { workspaceId })
  await ask('POST documents/:workspaceId/versions/:uuid', { snapshot: update }, { workspaceId, uuid: createUUID() })

  const readJson = async (path: string) =>
    (await fetch(`${url}/api/v1/${path}`, { headers: { authorization: `Bearer ${token}` } })).json()
  const { content } = await readJson(`documents/${workspaceId}`)
  const [{ snapshot }] = await readJson(`documents/${workspaceId}/versions`)
  for (const bytes of [content, snapshot]) expect(openText(fromBase64(bytes)).getText()).toBe(text.getText())

  const { say, heard } = await listen(token)
  const stateVectors = [{ workspaceId, stateVector: Uint8Array.of(0) }]
  for (let count = 0; count < 5; count++)
    say({ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors }, accessToken: token })
  const find = (name: string) => heard.filter(message => 'modelName' in message && message.modelName === name)
  await expect.poll(() => find('documentStateVectors').length, { timeout: 20_000 }).toBe(2)
  const documents = find('document') as { data: DocumentUpdate }[]
  const told = documents.find(({ data }) => data.workspaceId === workspaceId)
  expect(openText(told?.data.update).getText()).toBe(text.getText())
})

test('of a text that somebody takes away as good as whole a version stays, and none of smaller changes', async () => {
  const { ask, workspaceId } = await openDocument()
  const text = openText()
  const save = (update: Uint8Array) => ask('PUT documents/:workspaceId', { update: toBase64(update) }, { workspaceId })
  const minutes = 'The new pump is ordered. '.repeat(8)
  await save(text.addLine('Present: all'))
  await save(text.addLine(minutes))
  await save(text.change(() => text.lines()[1]?.delete(0, 90)))
  expect(await ask('GET documents/:workspaceId/versions', { workspaceId })).toEqual([])

  const wiped = text.change(() => {
    text.text.delete(0, text.text.length)
    text.addLine('s')
  })
  await save(wiped)
  await save(wiped)
  const versions = await ask('GET documents/:workspaceId/versions', { workspaceId })
  expect(versions.map(({ snapshot }) => openText(fromBase64(String(snapshot))).getText())).toEqual([
    `Present: all\n${minutes.slice(90)}`,
  ])
})

test('what two have marked at once is kept, and all that they write into it', async () => {
  const { ask, workspaceId, getContent } = await openDocument()
  const save = (update: Uint8Array) => ask('PUT documents/:workspaceId', { update: toBase64(update) }, { workspaceId })
  await save(openText().addLine('Agenda of today'))
  const editors = [openText(getContent()), openText(getContent())]
  const makeBold = ({ change, lines }: Text) => change(() => lines()[0]?.format(0, 6, { bold: {} }))
  for (const editor of editors) await save(makeBold(editor))
  for (const { change, lines } of editors) await save(change(() => lines()[0]?.insert(3, '!')))
  expect(openText(getContent()).getText()).toBe('<bold>Age!!nda</bold> of today')
})

test('over the socket a reader changes nothing, and a stranger hears nothing', async () => {
  const { act, workspaceId, share, listen, signInSample, getContent } = await openDocument()
  const text = openText()
  await act('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(text.addLine('Agenda')) })
  const strangerToken = signInSample('jonas')
  const stranger = await listen(strangerToken)
  const stateVectors = [{ workspaceId, stateVector: Uint8Array.of(0) }]
  stranger.say({
    messagetype: 'push',
    modelName: 'documentStateVectors',
    data: { stateVectors },
    accessToken: strangerToken,
  })
  await expect
    .poll(() => stranger.heard)
    .toEqual([{ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors: [] } }])

  const accessToken = await share('readOnlyWorkspaceUser')
  const { say, heard } = await listen(accessToken)
  for (const update of [text.encode(), text.change(() => text.lines()[0]?.delete(0, 1))])
    say({ messagetype: 'push', modelName: 'document', data: { workspaceId, update }, accessToken })
  await expect
    .poll(() => heard.filter(({ messagetype }) => messagetype === 'error'))
    .toMatchObject([{ error: { statusCode: 403 }, incomingMessage: { modelName: 'document', data: { workspaceId } } }])
  expect(openText(getContent()).getText()).toBe('Agenda')
})

test('everybody tells of his own caret only', async () => {
  const { token, workspaceId, share, listen, userOf, signInSample } = await openDocument()
  async function enter(accessToken: string) {
    const awareness = new Awareness(new Y.Doc())
    onTestFinished(() => awareness.destroy())
    awareness.setLocalStateField('user', { id: userOf(accessToken)?.id, name: 'Somebody', color: '#34c77c' })
    const { say, heard } = await listen(accessToken)
    return {
      awareness,
      tell: (...ids: number[]) =>
        say({
          messagetype: 'push',
          modelName: 'documentAwareness',
          data: { workspaceId, update: encodeAwarenessUpdate(awareness, ids) },
          accessToken,
        }),
      /** The others whom it knows of after all that it has heard. */
      look() {
        for (const message of heard)
          if ('modelName' in message && message.modelName === 'documentAwareness')
            applyAwarenessUpdate(awareness, message.data.update, null)
        return [...awareness.getStates().keys()].slice(1)
      },
    }
  }
  const mara = await enter(token)
  const jonas = await enter(await share('readOnlyWorkspaceUser'))
  const watcher = await enter(signInSample())
  const maraId = mara.awareness.clientID
  const jonasId = jonas.awareness.clientID
  mara.tell(maraId)
  await expect.poll(jonas.look).toEqual([maraId])

  removeAwarenessStates(jonas.awareness, [maraId], 'connection closed')
  jonas.tell(maraId, jonasId)
  await expect.poll(watcher.look).toEqual([maraId, jonasId])
  mara.awareness.setLocalState(null)
  mara.tell(maraId)
  await expect.poll(watcher.look).toEqual([jonasId])
})

test('a caret is told only if every editor can draw it', async () => {
  const { runtime, workspaceId } = await openDocument()
  const place = { client: 5, clock: 0 }
  const user = { id: 1, name: 'Mara', color: '#34c77c' }
  const isTold = (state: object) => {
    const awareness = new Awareness(new Y.Doc())
    awareness.setLocalState(state)
    const update = encodeAwarenessUpdate(awareness, [awareness.clientID])
    awareness.destroy()
    return presence(runtime).findOwn(1, workspaceId, update) !== undefined
  }
  expect([{ user }, { user, cursor: null }, { user, cursor: { anchor: place, head: null } }].map(isTold)).toEqual([
    true,
    true,
    true,
  ])
  for (const head of ['x', {}, { ...place, clock: -1 }, { ...place, client: {} }])
    expect(isTold({ user, cursor: { anchor: place, head } }), JSON.stringify(head)).toBe(false)
  expect(isTold({ user: { ...user, name: {} } })).toBe(false)
})

test('a copy of a document has its text', async () => {
  const { act, workspaceId, getContent } = await openDocument()
  await act('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(openText().addLine('Agenda')) })
  const { id } = await act('CLONE_WORKSPACE', { id: workspaceId }, {})
  expect(openText(getContent(id)).getText()).toBe('Agenda')
})

test('what was deleted is gone from the document once people rest, and they go on where they were', async () => {
  const { act, runtime, workspaceId, getContent } = await openDocument()
  const text = openText()
  const send = (update: Uint8Array) => act('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(update) })
  const holds = (words: string) => Buffer.from(getContent()).includes(words)
  await send(text.addLine('Agenda'))
  await send(text.addLine('green7kettle'))
  await send(text.change(() => text.lines()[1]?.delete(0, 12)))
  await restedDocuments(runtime).rest()
  expect(holds('green7kettle')).toBe(true)

  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + whenRested + 1000 })
  await restedDocuments(runtime).rest()
  expect([holds('green7kettle'), openText(getContent()).getText()]).toEqual([false, 'Agenda\n'])
  await send(text.change(() => text.lines()[1]?.insert(0, 'Coffee')))
  expect(openText(getContent()).getText()).toBe('Agenda\nCoffee')
})
