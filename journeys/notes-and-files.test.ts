/*
 * Puts notes, pictures and files into a task through a real browser, and checks what has become of
 * them on the server or in the browser's own storage. Each test opens a list of its own, makes a
 * task through the API under a UUID it has chosen, and opens that task in a new browser context.
 * The cookie with the token has to be set before the first page is loaded. From then on the page
 * does the writing, while the test mostly reads past it through the API, so that a text on the
 * screen is not mistaken for one that has arrived.
 */
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

/**
 * A paragraph, a table and a picture, in the order in which the pattern below expects them back
 * after the edit.
 */
const note = '<p>Two words</p><table><tbody><tr><td>1</td></tr></tbody></table><p><img src="/favicon.png"></p>'

test('a note keeps its table and picture, and a file that is picked offline arrives once after a reload', async () => {
  const { url, faults, ask, list, listId, field, signInSample } = await openList({ client })
  const notes = field('notes').uuid
  const files = field('files').uuid
  const uuid = createUUID()
  // The values of a field are kept under its UUID with a suffix. The type “html” goes along with
  // the text, so that the markup is taken as such.
  const values = {
    ...toValue(`${field('title').uuid}_text`, 'Plan'),
    ...toValue(`${notes}_text`, note),
    ...toValue(`${notes}_textType`, 'html'),
  }
  await ask('POST lists/:listAllId/entries', { uuid, ...values }, list)
  const read = (): Promise<ListEntry> => ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid })
  const context = await browser.newContext({ locale: 'en' })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  const page = await context.newPage()
  await context.addCookies([tokenCookieFor(url, signInSample())])
  await page.goto(`${url}/c/${listId}/i/${uuid}`)
  // A busy machine takes its time to keep the whole page.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))

  // Opening the editor and saving without a change must not count as one, so the time of the last
  // update has to stay the same.
  const before = await read()
  await page.getByText('Two words', { exact: true }).click()
  await page.getByRole('textbox', { name: 'Notes' }).waitFor()
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await read()).updated_at).toBe(before.updated_at)
  await page.getByText('Two words', { exact: true }).click()
  await page.keyboard.type('!')
  await page.keyboard.press('Control+Enter')
  // The click decides where the exclamation mark lands, so it may stand anywhere in the paragraph.
  // The editor may also wrap the content of the cell, but table and picture have to follow in
  // their old order.
  await expect
    .poll(async () => (await read())[`${notes}_text`])
    .toMatch(/^<p>.*!.*<\/p><table><tbody><tr><td>.*1.*<img src="\/favicon.png"><\/p>$/)

  // Cut from before the file is picked until after the reload, so the row that shows up again can
  // come from the device alone.
  faults.cut(true)
  await page.getByRole('button', { name: 'Add files' }).click()
  await page
    .locator('.tavrik-files-rows input[type=file]')
    .setInputFiles({ name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('Milk') })
  await page.getByText('a.txt', { exact: true }).waitFor()
  await page.reload()
  await page.getByText('a.txt', { exact: true }).waitFor()
  faults.cut(false)
  const readFiles = async () =>
    ((await read())[`${files}_filesData`] as StoredFile[] | undefined)?.map(file => file.fileName)
  // Compares the whole list: a file that was sent twice would give two names and fail.
  await expect.poll(readFiles).toEqual(['a.txt'])
  // “Milk” has four letters, hence four bytes. Size and name of the uploader show that the row is
  // now that of the stored file.
  await page.getByText('4 bytes · Mara Lindqvist').waitFor()
  // The row of the waiting file must have given way to that of the stored one, not stand beside
  // it.
  expect(await page.locator('.tavrik-files-rows').getByText('a.txt', { exact: true }).count()).toBe(1)
})

test('a picture that is pasted by mistake leaves the task again, and the gallery leads from a file to its task', async () => {
  const { url, ask, list, listId, field, signInSample } = await openList({ client })
  const files = field('files').uuid
  const uuid = createUUID()
  const title = toValue(`${field('title').uuid}_text`, 'Label')
  await ask(
    'POST lists/:listAllId/entries',
    { uuid, ...title, ...toValue(`${field('notes').uuid}_textType`, 'html') },
    list,
  )
  const readFiles = async () =>
    (await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid }))[`${files}_filesData`] as
      | StoredFile[]
      | undefined
  const context = await browser.newContext({ locale: 'en' })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  const page = await context.newPage()
  await context.addCookies([tokenCookieFor(url, signInSample())])
  await page.goto(`${url}/c/${listId}/i/${uuid}`)

  const notes = page.getByRole('textbox', { name: 'Notes' })
  // Matches once the address of the picture leads to a stored file, not while it is some local
  // preview.
  const picture = notes.locator('img[src*="/files/"]')
  const write = async () => {
    await page.locator('.tavrik-text-row__value').first().click()
    await notes.waitFor()
  }
  // Into whatever has the focus once the picture is there: until the editor has arrived, a plain field stands in for it.
  const paste = (name = 'image.png') =>
    page.evaluate(async name => {
      // Drawn in the page, so that the clipboard holds a real PNG and no made-up bytes.
      const canvas = Object.assign(document.createElement('canvas'), { width: 9, height: 9 })
      const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File([blob as Blob], name, { type: 'image/png' }))
      // An event made by a script inserts nothing by itself; the page's own handler has to do it.
      // It bubbles so that handlers further up hear of it, and can be cancelled as a real one can.
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(event)
    }, name)
  await write()
  await page.keyboard.type('Green')
  await paste()
  await picture.waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(() => picture.count()).toBe(0)
  await page.keyboard.press('Control+Enter')
  // The undo removed the picture from the text alone. Saving has to take the file from the task as
  // well, and a missing value would not pass for the empty list.
  await expect.poll(readFiles).toEqual([])

  await write()
  await paste()
  await picture.waitFor()
  await page.keyboard.press('Control+Enter')
  await expect.poll(async () => (await readFiles())?.length).toBe(1)
  // A line takes words alone, so the picture joins the task.
  await page.getByRole('textbox', { name: 'New task…' }).click()
  // Named differently from the picture in the note, which is still on the task.
  await paste('line.png')
  await expect.poll(async () => (await readFiles())?.map(({ fileName }) => fileName)).toContain('line.png')
  await ask(
    'POST lists/:listAllId/views',
    { uuid: createUUID(), name: 'Gallery', type: viewTypes.FILES, isPublic: true },
    list,
  )
  await page.goto(`${url}/c/${listId}`)
  await page.getByText('Gallery', { exact: true }).click()
  await page.getByRole('button', { name: 'image.png' }).click()
  await page.getByRole('dialog').getByText('Label', { exact: true }).click()
  // The note may be shown as an open editor or as a text to click on. Either proves that the task
  // is open.
  await page.getByRole('textbox', { name: 'Notes' }).or(page.locator('.tavrik-text-row__value')).first().waitFor()
})

test('what stands in an open note when its page goes is offered afterwards, unless the browser has asked', async () => {
  const { url, ask, list, listId, field, signInSample, signIn } = await openList({ client })
  const uuid = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid, ...toValue(`${field('title').uuid}_text`, 'Harbour') }, list)
  const context = await browser.newContext({ locale: 'en' })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  await context.addCookies([tokenCookieFor(url, signInSample())])
  /** Nobody has written a text in the first third of a second of a page, before it can keep any. */
  const keepsTexts = (page: Page) =>
    page.evaluate(async () => {
      // The page holds a lock with this prefix once it can keep what is typed.
      const { held = [] } = await navigator.locks.query()
      return held.some(({ name }) => name?.startsWith('tavrik-typing '))
    })
  // Leaves the editor open and saves nothing, so that the words exist in the page and its kept
  // copy alone.
  async function write(page: Page, words: string): Promise<void> {
    await expect.poll(() => keepsTexts(page)).toBe(true)
    await page.getByRole('button', { name: 'Edit Notes' }).press('Enter')
    await page.getByRole('textbox', { name: 'Notes' }).waitFor()
    await page.keyboard.type(words)
  }

  const phone = await context.newPage()
  // As Safari on iPhones, which never sends it.
  await phone.addInitScript(() =>
    addEventListener('beforeunload', event => event.stopImmediatePropagation(), { capture: true }),
  )
  await phone.goto(`${url}/profile`)
  await phone.getByLabel('Full name').fill('Mara Holm')
  await phone.goto(`${url}/c/${listId}/i/${uuid}`)
  // Leaving the profile page saved the name, which is why it must not be offered among the notices
  // later on.
  await expect.poll(async () => (await signIn()('GET users/me')).fullname).toBe('Mara Holm')
  await write(phone, 'Order the ropes')
  await phone.reload()
  const notices = phone.getByRole('region', { name: 'Notices' })
  await notices.getByText('Order the ropes').waitFor()
  expect(await notices.getByText('Mara Holm').count()).toBe(0)
  await phone.close()

  const page = await context.newPage()
  // Accepting the browser's question means leaving the page, and giving up the text knowingly.
  page.on('dialog', question => void question.accept())
  await page.goto(`${url}/c/${listId}/i/${uuid}`)
  await write(page, 'Order the buoys')
  // The copy must be there first, or its absence after the reload would prove nothing.
  await expect.poll(() => page.evaluate(readTypedCopies)).toContain('buoys')
  await page.reload()
  await expect.poll(() => page.evaluate(readTypedCopies)).not.toContain('buoys')
})

/** Runs in the page. */
function readTypedCopies(): Promise<string> {
  // Playwright sends the source of this function to the page, so it can use nothing from this
  // module. It answers with one JSON text, in which a word can be looked for wherever it is
  // stored.
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('tavrik-typing')
    opening.onerror = reject
    opening.onsuccess = () => {
      const reading = opening.result.transaction('windows').objectStore('windows').getAll()
      reading.onsuccess = () => {
        // A connection left open would hold up a later upgrade or deletion of the database.
        opening.result.close()
        resolve(JSON.stringify(reading.result))
      }
    }
  })
}
