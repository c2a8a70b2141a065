/** Somebody is asked something in a comment: they see it counted, answer from the inbox, and the other gets a mail. */
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SMTPServer } from 'smtp-server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { timeToRead } from '../server/notifications/mails'
import { notificationMails } from '../server/notifications/mails.service'
import { openApp } from './testing'

async function openMailbox() {
  const mails: string[] = []
  const server = new SMTPServer({
    authOptional: true,
    disabledCommands: ['STARTTLS'],
    onData(stream, _, done) {
      const parts: Buffer[] = []
      stream
        .on('data', part => parts.push(part))
        .on('end', () => {
          mails.push(Buffer.concat(parts).toString())
          done()
        })
    },
  })
  server.listen(0, '127.0.0.1')
  await once(server.server, 'listening')
  onTestFinished(() => new Promise<void>(resolve => server.close(resolve)))
  vi.stubEnv('TAVRIK_SMTP', `smtp://127.0.0.1:${(server.server.address() as AddressInfo).port}`)
  vi.stubEnv('TAVRIK_ADDRESS', 'https://tavrik.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  return mails
}

test('a mention is counted, answered from the inbox, and told by mail', async () => {
  const mails = await openMailbox()
  const data = await mkdtemp(join(tmpdir(), 'tavrik-mentions-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const ask = app.signIn()
  await ask('GET auth/currentuser')
  const lists = (await ask('GET users/me/workspacesWithLists')).flatMap(({ lists = [] }) => lists)
  const list = lists.find(({ name }) => name === 'Rebrand')
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: list?.id as number })
  const entry = entries.find(({ displayString }) => displayString === 'Teaser page')
  await ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })

  const jonas = await app.visitAs('jonas', `/c/${list?.shortId}/rebrand/i/${entry?.shortId}`)
  const asJonas = app.signIn(app.signInSample('jonas'))
  await asJonas('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
  const countNew = async () => (await asJonas('GET users/me/new-notifications-in-minimal-format')).length
  const feedOf = (page: typeof jonas) => page.getByRole('region', { name: 'Activities' })
  await feedOf(jonas).getByRole('textbox').click()
  await jonas.keyboard.type('@mara which <b>photo</b> shall we take?')
  await jonas.keyboard.press('Enter')

  const mara = await app.visit('/home')
  const other = await mara.context().newPage()
  await other.goto(`${app.url}/home`)
  const inboxOf = (page: typeof mara) => page.getByRole('link', { name: /^Inbox/ })
  for (const page of [mara, other]) await expect.poll(() => inboxOf(page).textContent()).toBe('Inbox1')

  await inboxOf(mara).click()
  await mara.getByText('@mara which <b>photo</b> shall we take?').first().click()
  await expect.poll(() => inboxOf(other).textContent()).toBe('Inbox')
  await feedOf(mara).getByText('Jonas Weber').first().waitFor()
  // The answer is begun already.
  await feedOf(mara).getByRole('textbox').click()
  await mara.keyboard.type('@jonas the second one')
  await mara.keyboard.press('Enter')
  await feedOf(jonas).getByText('the second one').waitFor()

  // What he has seen there needs no mail, only what he has not read for two minutes.
  await expect.poll(countNew).toBe(0)
  // What still waits to be sent would mark the next one as read, too.
  await jonas.waitForFunction(() => tavrik.isQueueEmpty())
  await jonas.close()
  await feedOf(mara).getByRole('textbox').click()
  await mara.keyboard.type('@jonas and the third')
  await mara.keyboard.press('Enter')
  await expect.poll(countNew).toBe(1)
  const before = new Date(Date.now() - timeToRead).toISOString()
  app.runtime.database.prepare('UPDATE notificationMails SET created_at = ?').run(before)
  notificationMails(app.runtime).set()
  await expect.poll(() => mails.length).toBe(1)
  expect(mails[0]).toMatch(/^To: jonas@example\.org$/m)
  expect(mails[0]).toMatch(/^Subject: Mara Lindqvist mentioned you on Teaser page in Rebrand$/m)
  expect(mails[0]).toContain('@jonas and the third')
  expect(mails[0]).not.toContain('the second one')

  // On a phone Back does not open what was closed.
  const phone = await app.visit('/home', 'phone')
  await phone.goto(`${app.url}/inbox`)
  await phone.getByText('@mara which <b>photo</b> shall we take?').first().tap()
  const sheet = phone.getByRole('dialog')
  const close = sheet.getByRole('button', { name: 'Close' }).first()
  await close.waitFor()
  // People tap what stands still: a slow browser may not have begun to slide it in.
  await sheet.evaluate(async box => {
    await new Promise(requestAnimationFrame)
    await Promise.all(box.getAnimations().map(({ finished }) => finished))
  })
  await close.tap()
  await sheet.waitFor({ state: 'detached' })
  await phone.waitForURL('**/inbox')
  await phone.goBack()
  await phone.waitForURL('**/home')
})
