import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Runtime } from '../runtime'
import { openSetup } from '../setup'
import { readInstallation } from './installation'
import { writeLetter } from './letters'
import { mailer } from './mailer.service'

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
    { name, inviter: name },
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
  await post.send({ to: 'anja@example.org', subject: 'Grüße', text: 'Hallo', html: '<p>Hallo</p>' })
  const [name = ''] = readdirSync(join(folder, 'mails'))
  const file = join(folder, 'mails', name)
  expect(readFileSync(file, 'utf8')).toMatch(/^To: anja@example.org\r\nSubject: =\?UTF-8/m)
  expect(statSync(file).mode & 0o077).toBe(0)
  expect(post.reachesPeople).toBe(false)
})

test('settings come from the file, the environment wins, and mails need an address to lead to', () => {
  const folder = openFolder()
  const file = join(folder, 'settings.json')
  const read = (environment = {}) => readInstallation(openSetup(folder, environment))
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
  expect(openSetup(folder, {})('usage_tracking')).toBe('{"counter":{"scriptUrl":"https://count.example.org"}}')
  expect(read({ TAVRIK_ADDRESS: 'https://two.example.org' }).address).toBe('https://two.example.org')
  writeFileSync(file, JSON.stringify({ smtp: 'smtp://mail.example.org' }))
  expect(() => read()).toThrow('TAVRIK_ADDRESS')
})
