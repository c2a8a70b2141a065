import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SetupError } from '../log'
import type { Runtime } from '../runtime'
import { defineSetup } from '../setup'
import { startServer } from '../testing'
import { judgeFailure } from './failures'
import { readInstallation } from './installation'
import { writeLetter } from './letters'
import { mailer } from './mailer.service'
import { receiveMails } from './testing'

const openFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-mail-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test('whatever a name holds, it stays text', () => {
  const name = '<a href="https://evil.example">&amp;</a>'
  const { html, text } = writeLetter(
    'en',
    'invitation',
    { name, inviter: name, place: name },
    'https://tavrik.example.org/register?a=1&b="',
  )
  expect(text).toContain(`Hello ${name},`)
  expect(html).not.toContain('<a href="https://evil')
  expect(html.match(/<a [^>]*>/g)).toEqual([
    expect.stringContaining('href="https://tavrik.example.org/register?a=1&amp;b=&quot;"'),
  ])
})

test.each([5, {}, null, '__proto__', '"><b>'])('whoever has set %j as their language reads English', language => {
  const { text, html } = writeLetter(language as string, 'resetPassword', { name: 'Ana' }, 'https://tavrik.example.org')
  expect([text.split('\n')[0], html.match(/<html.*/)?.[0]]).toEqual(['Hello Ana,', '<html lang="en">'])
})

test('without a mail server, mails lie in the data folder for its owner alone', async () => {
  const folder = openFolder()
  const post = mailer({ folder, own: () => {} } as unknown as Runtime)
  const link = `https://tavrik.example.org/register?fullname=Anja&hash=${'a1'.repeat(40)}`
  await post.send({ to: 'anja@example.org', subject: 'Grüße', text: `Schöne Grüße\n\n${link}\n`, html: '<p>Hallo</p>' })
  const [name = ''] = readdirSync(join(folder, 'mails'))
  const file = join(folder, 'mails', name)
  expect(readFileSync(file, 'utf8')).toMatch(/^To: anja@example.org\r\nSubject: =\?UTF-8/m)
  expect(readFileSync(file, 'utf8')).toContain(`Schöne Grüße\n\n${link}\n`)
  expect(statSync(file).mode & 0o077).toBe(0)
  expect(post.reachesPeople).toBe(false)
})

test('settings come from the file, the environment wins, and mails need an address to lead to', () => {
  const folder = openFolder()
  const file = join(folder, 'settings.json')
  const read = (environment = {}) => readInstallation(folder, environment)
  expect(read().smtp).toBeUndefined()
  writeFileSync(file, JSON.stringify({ smtp: 'smtp://mail.example.org', address: 'https://one.example.org/' }))
  expect(read()).toEqual({
    smtp: 'smtp://mail.example.org',
    address: 'https://one.example.org',
    sender: 'Tavrik <tavrik@one.example.org>',
    maxBytesPerPerson: 20 * 1024 ** 3,
  })
  // What the environment holds as JSON stands in the file as it is.
  writeFileSync(file, JSON.stringify({ usage_tracking: { counter: { scriptUrl: 'https://count.example.org' } } }))
  expect(defineSetup('usage_tracking')(folder, {})('usage_tracking')).toBe(
    '{"counter":{"scriptUrl":"https://count.example.org"}}',
  )
  expect(read({ TAVRIK_ADDRESS: 'https://two.example.org' }).address).toBe('https://two.example.org')
  writeFileSync(file, JSON.stringify({ smtp: 'smtp://mail.example.org' }))
  expect(() => read()).toThrow('TAVRIK_ADDRESS')
  // A sign of the address in a password: part of it would be taken for the host.
  for (const password of ['a#b', '1#b', '1/b', '1?b', '1%b'])
    expect(() =>
      read({ TAVRIK_SMTP: `smtps://name:${password}@mail.example.org`, TAVRIK_ADDRESS: 'http://a' }),
    ).toThrow('%23')
})

test('names that no setting has are refused, and those that the documents tell of are known', () => {
  const folder = openFolder()
  const read = (settings: unknown) => {
    writeFileSync(join(folder, 'settings.json'), JSON.stringify(settings))
    return () => readInstallation(folder, {})
  }
  const documented = readFileSync('docs/settings.md', 'utf8').match(/(?<=TAVRIK_)[A-Z_]+/g) ?? []
  expect(read(Object.fromEntries(documented.map(name => [name.toLowerCase(), ''])))).not.toThrow()
  expect(read({ address: 'https://a.example.org', stmp: 'smtps://b' })).toThrow('"stmp"')
  for (const wrong of [{ TAVRIK_SMTP: '' }, [], null]) expect(read(wrong)).toThrow(SetupError)
  expect(read({ address: 'tavrik.example.org:443' })).toThrow('https://')
})

test.each([
  ['no such mailbox', 'RCPT TO', '550 5.1.1 <a@b.c>: Recipient address rejected: User unknown', 'recipient'],
  ['no such mailbox, in the old words', 'RCPT TO', '550 No such user here', 'recipient'],
  [
    'the sender, refused with the recipient',
    'RCPT TO',
    '553 5.7.1 <me@b.c>: Sender rejected: not owned by user',
    'mail',
  ],
  ['the sender, in the old words', 'RCPT TO', '550 me@b.c is not allowed', 'mail'],
  ['a stranger who is to come again', 'RCPT TO', '450 4.2.0 Greylisted', 'mail'],
  ['the text', 'DATA', '554 5.7.1 Spam', 'mail'],
  ['the sender', 'MAIL FROM', '553 5.7.1 not owned by user', 'server'],
])('a refusal of %s', (_, command, response, failure) => {
  const error = { code: 'EENVELOPE', command, response, responseCode: Number(response.slice(0, 3)) }
  expect(judgeFailure(Object.assign(new Error(), error), 'me@b.c')).toBe(failure)
})

test('every mail arrives once, though the mail server was away and takes few at a time', async () => {
  let isAway = true
  const post = await receiveMails((line, connections) => {
    if (line === '' && isAway) return '421 Come back later'
    if (line === '' && connections > 1) return '421 Too many connections'
    return line === 'RCPT TO:<nobody@example.org>' ? '550 5.1.1 User unknown' : undefined
  })
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => told.mockRestore())
  const data = openFolder()
  const letter = { subject: 'Hello', text: 'Hello', html: '<p>Hello</p>' }
  const recipients = ['nobody', ...Array.from({ length: 30 }, (_, number) => `person${number}`)].map(
    name => `${name}@example.org`,
  )
  const before = await startServer({ data })
  for (const to of recipients.slice(1)) await mailer(before.runtime).send({ to, ...letter })
  await expect.poll(() => mailer(before.runtime).isHeldUp()).toBe(true)
  // Its time has not come when the server stops.
  mailer(before.runtime).sendLater(() => ({ to: recipients[0] as string, ...letter }))
  await before.stop()
  expect(post.mails).toEqual([])

  isAway = false
  const { database } = (await startServer({ data })).runtime
  await expect.poll(() => database.prepare('SELECT recipient FROM mailOutbox').all(), { timeout: 20_000 }).toEqual([])
  expect(post.mails.map(({ to }) => to).sort()).toEqual(recipients.slice(1).sort())
  expect(post.mails[0]?.text).toMatch(/^auto-submitted: auto-generated$/im)
  const lines = told.mock.calls.map(([line]) => String(line))
  expect(lines).toEqual([
    expect.stringMatching(/^Mails wait.*421 Come back later/),
    expect.stringMatching(/^A mail to nobody@example.org was given up: .*User unknown/),
  ])
})
