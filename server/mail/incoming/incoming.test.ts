import { createTransport } from 'nodemailer'
import { expect, onTestFinished, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { buildListEmailAddress } from '#shared/lists/list-email'
import { limits } from '../../limits/limits'
import { openList } from '../../lists/testing'
import { installation } from '../installation'
import { makeMessageId } from '../message-ids'
import { mailReceiver } from './mail-receiver.service'

async function openMailedList() {
  vi.stubEnv('TAVRIK_MAIL_PORT', '0')
  vi.stubEnv('TAVRIK_MAIL_DOMAIN', 'lists.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  const opened = await openList()
  const { ask, list, listId, field, runtime } = opened
  const sender = await opened.addField('Textfield')
  const hash = 'h4sh'
  const idOf = (role: string) => field(role).id
  const elementIds = {
    subject: idOf('title'),
    body: idOf('notes'),
    attachments: idOf('files'),
    assignTo: idOf('assignments'),
    date: idOf('dueDate'),
    sender: sender.id,
  }
  await ask('PUT lists/:listAllId', { settings: { emails: { hash, position: 'top', elementIds } } }, list)
  const transport = createTransport({
    host: '127.0.0.1',
    port: await mailReceiver(runtime)?.getPort(),
    ignoreTLS: true,
  })
  onTestFinished(() => transport.close())
  const domains = { development: 'lists.example.org' }
  return {
    ...opened,
    sender,
    addressOf: (creator: string, assignee?: string, key = hash) =>
      buildListEmailAddress({ creator, assignee, listId, hash: key, domains }),
    /** What its sender is told when it is refused. */
    send: (mail: object) =>
      transport.sendMail({ from: 'Lena Hofer <lena@hofer.example>', subject: 'Honey', text: 'Ten jars', ...mail }).then(
        () => 'taken',
        (error: Error) => error.message,
      ),
    readEntries: () => ask('POST lists/:listAllId/entries/filter', {}, list),
  }
}

test('a mail becomes an entry with all its parts, once, however often it is sent', async () => {
  const { send, addressOf, readEntries, field, sender, share, listen, listId, url, signInSample } =
    await openMailedList()
  const jonas = await share('jonas', 'listUser')
  const { heard } = await listen()
  const mail = {
    to: addressOf('mara', 'jonas'),
    messageId: '<one@hofer.example>',
    date: new Date('2031-03-02T09:30:00Z'),
    subject: 'Bestellung für März: Ωmega',
    text: undefined,
    html: '<style>p{}</style><p>Ten jars &amp; <a href="https://hofer.example/list">a list</a><script>alert(1)</script></p><ul><li>Lime</li></ul>',
    attachments: [{ filename: '../../etc/übersicht.txt', content: 'Lime: 10' }],
  }
  expect([await send(mail), await send(mail)]).toEqual(['taken', 'taken'])

  const entries = await readEntries()
  expect(entries).toHaveLength(1)
  const [entry] = entries
  expect(entry).toMatchObject({
    displayString: 'Bestellung für März: Ωmega',
    ...toValue(`${sender.uuid}_text`, 'Lena Hofer <lena@hofer.example>'),
    ...toValue(`${field('dueDate').uuid}_date`, '2031-03-02T09:30:00.000Z'),
    ...toValue(`${field('assignments').uuid}_persons`, [jonas.userId]),
    ...toValue(
      `${field('notes').uuid}_text`,
      '<p>Ten jars &amp; a list (<a href="https://hofer.example/list">https://hofer.example/list</a>)</p><p>- Lime</p>',
    ),
  })
  const [id] = entry?.[`${field('files').uuid}_files`] ?? []
  const file = await fetch(`${url}/api/v1/files/${id}`, { headers: { authorization: `Bearer ${signInSample()}` } })
  expect(await file.text()).toBe('Lime: 10')
  // Whoever has the list open sees it come.
  expect(heard).toContainEqual({ messagetype: 'sync', modelName: 'entries', listIdentifier: listId })
  // What can't be kept of its head is no reason to lose a mail.
  expect(await send({ to: addressOf('mara'), date: new Date('+099999-12-31T00:00:00Z') })).toBe('taken')
  expect(await send({ to: addressOf('mara'), subject: '', text: 'Hello,\n\nno honey came.' })).toBe('taken')
  expect((await readEntries()).map(({ displayString }) => displayString)).toContain('Hello, no honey came.')
})

test('what may not come in is refused with its reason', async () => {
  const { send, addressOf, readEntries, share, ask, list } = await openMailedList()
  await share('jonas', 'readOnlyListUser')
  // So strangers can fill in its forms.
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  const large = { filename: 'film.bin', content: Buffer.alloc(20 * 1024 * 1024) }
  const answers = {
    wrongHash: await send({ to: addressOf('mara', undefined, 'other') }),
    elsewhere: await send({ to: 'somebody@example.com' }),
    reader: await send({ to: addressOf('jonas') }),
    stranger: await send({ to: addressOf('amira') }),
    assignedToStranger: await send({ to: addressOf('mara', 'amira') }),
    large: await send({ to: addressOf('mara'), attachments: [large] }),
  }
  expect(answers).toEqual({
    wrongHash: expect.stringContaining('No list has this address'),
    elsewhere: expect.stringContaining('No list has this address'),
    reader: expect.stringContaining('jonas may not create entries'),
    stranger: expect.stringContaining('amira may not create entries'),
    assignedToStranger: expect.stringContaining('Nobody called amira'),
    large: expect.stringMatching(/size|large/),
  })
  await ask('PUT lists/:listAllId', { settings: { emails: null } }, list)
  expect(await send({ to: addressOf('mara') })).toContain('No list has this address')
  expect(await readEntries()).toEqual([])
})

test('a list takes so many mails at once, others come again later, and notices of this server tell it nothing', async () => {
  vi.stubEnv('TAVRIK_ADDRESS', 'https://tavrik.example.org')
  const { send, addressOf, readEntries, runtime, listId } = await openMailedList()
  vi.useFakeTimers({ toFake: ['Date'] })
  const to = addressOf('mara')
  const notice = { to, messageId: makeMessageId(installation(runtime)), subject: 'Mara assigned you to Honey' }
  expect([await send(notice), await send({ to, headers: { 'auto-submitted': 'auto-generated' } })]).toEqual([
    'taken',
    'taken',
  ])
  expect(await readEntries()).toHaveLength(1)
  limits(runtime).count('mailToList', `${listId}`, 97)
  expect([await send({ to }), await send({ to })]).toEqual(['taken', expect.stringContaining('451')])
})
