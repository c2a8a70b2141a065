/** Several people write one document, as they do: fast, at once, and not always with a connection. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createUUID, makeRandom } from '#shared/utils/random'
import { openDocument } from '../server/documents/testing'
import { openApp } from './testing'

const patiently = { interval: 100 }
const textOf = (page: Page) => page.getByRole('textbox', { name: 'Minutes' })
/**
 * `hasText` finds a part of the text, so `Second point` also finds `The Second point and more`.
 */
const paragraph = (page: Page, words: string) => textOf(page).locator('p', { hasText: words }).first()
/** What the editor holds, without the names at the carets, and what lies below it: the same for everybody. */
const readAll = async (page: Page, workspaceId: number) => [
  await textOf(page).evaluate(editor => {
    // The carets are removed from a copy, since changing the live editor would disturb the one who
    // writes in it.
    const copy = editor.cloneNode(true) as Element
    for (const caret of copy.querySelectorAll('.ui-peer, a')) caret.remove()
    return [...copy.querySelectorAll('p')].map(({ textContent }) => textContent).join('\n')
  }),
  await page.evaluate(async id => JSON.stringify((await tavrik.getDocument({ workspaceId: id })).json), workspaceId),
]

async function openMinutes() {
  const app = await openDocument(await openApp())
  const { workspaceId } = app
  // The address of the page needs the short id, which is looked up by the workspace's id.
  const { shortId } = (await app.ask('GET users/me/workspacesWithLists')).find(({ id }) => id === workspaceId) ?? {}
  // Returns once the editor is there. `isAlone` is for a page that goes offline: it gets a service
  // worker, so that it can be reloaded without a connection.
  const enter = async (name: 'mara' | 'jonas' | 'amira', isAlone = false) => {
    const page = await app.visitAs(name, `/w/${shortId}`, { withServiceWorker: isAlone }, page =>
      // Of one that goes offline by itself the store has to live in the page.
      page.addInitScript(isAlone => isAlone && localStorage.setItem('tavrik-sdk-thread', 'page'), isAlone),
    )
    await textOf(page).waitFor()
    return page
  }
  return { ...app, enter }
}

test('three people type, format and edit one table at random, one without a connection, and end with the same text', {
  timeout: 600_000,
}, async () => {
  const { enter, share, workspaceId } = await openMinutes()
  await share('workspaceAdmin', 'jonas')
  await share('workspaceAdmin', 'amira')
  const mara = await enter('mara')
  await textOf(mara).click()
  await mara.keyboard.type('Agenda')
  await mara.keyboard.press('Enter')
  await mara.getByRole('button', { name: 'Table', exact: true }).click()
  const grid = mara.getByRole('button', { name: /rows, .* columns/ })
  await grid.focus()
  for (const key of ['ArrowDown', 'ArrowRight', 'Enter']) await mara.keyboard.press(key)
  await textOf(mara).getByRole('table').waitFor()
  const pages = [mara, await enter('jonas'), await enter('amira', true)]
  // Nobody starts before the table has reached all three, so they really edit the same one.
  for (const page of pages) await textOf(page).getByRole('table').waitFor()
  const amira = pages[2] as Page
  // The later reload without a connection needs a service worker that is ready. `void` drops the
  // registration, which can't be carried out of the page.
  await amira.evaluate(async () => void (await navigator.serviceWorker.ready))

  // The fixed seed repeats the same row of numbers. All three pages draw from it in turn, so who
  // gets which number still depends on their timing.
  const random = makeRandom(7)
  const words = [] as string[]
  async function work(page: Page, count: number, isOffline = false): Promise<void> {
    for (let step = 0; step < count; step++) {
      const places = textOf(page).locator('p')
      const index = random.below(await places.count())
      // Somebody may take rows back meanwhile, and their paragraphs with them.
      const place = places.nth(index).or(places.last()).first()
      await place.click()
      // Without a connection the draw is 0, 1 or 2, which leaves out inserting rows (3) and
      // undoing (4). With 1 and 2 a word is typed and nothing else is done.
      const what = random.below(isOffline ? 3 : 5)
      if (what === 0) await page.keyboard.press('Control+b')
      if (what === 3 && (await place.evaluate(paragraph => paragraph.closest('table') !== null))) {
        await page.getByRole('button', { name: 'Table', exact: true }).click()
        // The menu before may still be closing.
        const insert = page.getByRole('menuitem', { name: 'Insert row below' }).last()
        // Where somebody has taken the row back just now, a new table is offered.
        await insert
          .or(page.getByRole('button', { name: /rows, .* columns/ }))
          .first()
          .waitFor()
        // The row may have been taken back since the check above, and then the menu is closed
        // without inserting anything.
        if (await insert.isVisible()) await insert.click()
        else await page.keyboard.press('Escape')
      }
      if (what === 4) await page.keyboard.press('Control+z')
      // Nothing is awaited between reading the length and the `push`, so two pages working at once
      // can't get the same word.
      const word = `w${words.length}`
      words.push(word)
      await page.keyboard.type(` ${word} `)
    }
  }
  await Promise.all(pages.map(page => work(page, 6)))
  await amira.context().setOffline(true)
  await Promise.all(pages.map(page => work(page, 6, page === amira)))
  // What Amira wrote offline has to outlive a reload that is offline too, and she goes on writing
  // after it.
  await amira.reload()
  await textOf(amira).waitFor()
  await work(amira, 3, true)
  // The others may have taken back the row of any other word meanwhile.
  await textOf(amira).locator('p').first().click()
  await amira.keyboard.type(' last ')
  await amira.context().setOffline(false)
  await expect
    .poll(async () => {
      // Each page is turned into one string, and a set keeps equal strings once. Its size falls
      // from 3 to 1 when all pages agree.
      const all = await Promise.all(pages.map(page => readAll(page, workspaceId)))
      return new Set(all.map(each => each.join('\n'))).size
    }, patiently)
    .toBe(1)
  // Agreement alone would also hold if Amira's work had been lost everywhere, so her last word is
  // looked for on each page.
  for (const page of pages) expect(await textOf(page).innerText()).toContain('last')
})

test('a version brings a paragraph back for both, a comment stays on its words, and a former writer is told', {
  timeout: 600_000,
}, async () => {
  const { enter, workspaceId, act, userOf, signInSample, visitAs } = await openMinutes()
  // The uuid is kept because the same access is changed to a reader's role at the end of the test.
  const access = { uuid: createUUID(), roleId: 'workspaceAdmin' }
  const userUUID = userOf(signInSample('jonas'))?.uuid
  await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, userUUID })
  const mara = await enter('mara')
  const jonas = await enter('jonas')
  await textOf(mara).click()
  await mara.keyboard.type('First point')
  await mara.keyboard.press('Enter')
  await mara.keyboard.type('Second point')
  // Jonas has to have the paragraph before the version is saved, as he is the one who deletes it.
  await paragraph(jonas, 'Second point').waitFor()
  // Each sees where the other is.
  await jonas.getByRole('list', { name: 'Also here' }).getByRole('img', { name: /Mara/ }).waitFor()

  await mara.getByRole('button', { name: 'Versions' }).click()
  const versions = mara.getByRole('dialog')
  await versions.getByRole('button', { name: 'Save this version' }).click()
  const revert = versions.getByRole('button', { name: 'Go back to this version' })
  await revert.waitFor()
  // Three clicks select the whole paragraph, and Backspace then deletes it.
  await paragraph(jonas, 'Second point').click({ clickCount: 3 })
  await jonas.keyboard.press('Backspace')
  // Mara goes back once the deletion has reached her, or there would be nothing yet to bring back.
  await expect.poll(() => textOf(mara).innerText(), patiently).not.toContain('Second')
  await revert.click()
  await mara.getByRole('button', { name: 'Yes' }).click()
  await paragraph(jonas, 'Second point').waitFor()
  await paragraph(mara, 'Second point').waitFor()
  // What stood there last is kept as well: colleagues may have been writing.
  const countVersions = () =>
    mara.evaluate(async id => (await tavrik.documentVersions({ workspaceId: id }).load()).length, workspaceId)
  // One version is the one saved by hand, and the other was added by going back.
  await expect.poll(countVersions, patiently).toBe(2)
  await paragraph(jonas, 'Second point').click()
  await jonas.keyboard.press('End')
  // Writing has to go on between the two after the return, not just show the old text once.
  await jonas.keyboard.type(' and more')
  await paragraph(mara, 'Second point and more').waitFor()

  // A comment on "Second", while somebody types before it.
  await paragraph(mara, 'Second point').click()
  await mara.keyboard.press('Home')
  // Six presses, one for each letter, select `Second` and leave out the space after it.
  for (let letter = 0; letter < 'Second'.length; letter++) await mara.keyboard.press('Shift+ArrowRight')
  await mara.getByRole('button', { name: 'Comment', exact: true }).click()
  await mara.getByRole('dialog').getByRole('textbox').waitFor()
  await mara.keyboard.type('Why this one?')
  await mara.keyboard.press('Enter')
  const passage = textOf(jonas).locator('[data-comment-uuid]')
  await passage.waitFor()
  await paragraph(jonas, 'Second point').click()
  await jonas.keyboard.press('Home')
  await jonas.keyboard.type('The ')
  // His name stands at his caret.
  await jonas.keyboard.press('End')
  await paragraph(mara, 'The Second point').waitFor()
  // The words typed in front stay outside the comment. Jonas's caret has moved to the end of the
  // line, so his name isn't read as a part of the passage.
  expect(await textOf(mara).locator('[data-comment-uuid]').innerText()).toBe('Second')

  // On a phone the chat takes the place of the document, and the quote leads back to its words.
  const phone = await visitAs('mara', new URL(mara.url()).pathname, 'phone')
  await phone.getByRole('button', { name: 'Chat', exact: true }).click()
  await phone.getByRole('button', { name: 'Second', exact: true }).click()
  const isWritten = () => textOf(phone).evaluate(editor => editor === document.activeElement)
  await expect.poll(isWritten, patiently).toBe(true)
  // Takes the text of the caret's node up to the caret. In a node `The ` with the offset 4 this
  // gives `The `, so the caret stands right before `Second`.
  const caret = await phone.evaluate(() => {
    const { anchorNode, anchorOffset } = getSelection() ?? {}
    return anchorNode?.textContent?.slice(0, anchorOffset)
  })
  expect(caret).toBe('The ')

  // He goes on typing while he is made a reader.
  await act('UPDATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, roleId: 'readOnlyWorkspaceUser' })
  // The notice and the locked editor are waited for one by one, since they needn't come at the
  // same moment.
  await jonas.getByText('You can read this document now, but no longer change it.').waitFor()
  await expect.poll(() => textOf(jonas).getAttribute('contenteditable')).toBe('false')
})

test('a printed document has each of its paragraphs once, in order, on as many pages as it needs', async () => {
  const { enter } = await openMinutes()
  const mara = await enter('mara')
  // The frame is printed by the browser, which shows nobody a dialog here.
  await mara.evaluate(() => {
    // The original `append` is bound to the body and called first, because a frame has no
    // `contentWindow` until it is in the document. Its `print` is then replaced by one that marks
    // the frame.
    const append = document.body.append.bind(document.body)
    document.body.append = (...nodes) => {
      append(...nodes)
      for (const node of nodes)
        if (node instanceof HTMLIFrameElement && node.contentWindow)
          node.contentWindow.print = () => node.setAttribute('data-printed', '')
    }
  })
  await textOf(mara).click()
  // Each paragraph has its number once, at the start, followed by 240 characters of filling, so
  // that 120 of them need many pages.
  const lines = Array.from({ length: 120 }, (_, index) => `Paragraph ${index} ${'goes on for a while '.repeat(12)}`)
  // Pasting goes to the element that has the focus, which is why the editor is clicked before. The
  // event bubbles, so a listener further up hears it too.
  await mara.evaluate(text => {
    const data = new DataTransfer()
    data.setData('text/plain', text)
    document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true }))
  }, lines.join('\n'))
  await paragraph(mara, 'Paragraph 119').waitFor()
  await mara.getByRole('button', { name: 'Print' }).click()
  const frame = mara.frameLocator('iframe[data-printed]')
  // It is enough that the frame is attached, since a frame for printing needn't be visible.
  await mara.locator('iframe[data-printed]').waitFor({ state: 'attached' })
  const pages = await frame.locator('.pagedjs_page').allInnerTexts()
  // With fewer pages the test would say little about paragraphs at the breaks between them.
  expect(pages.length).toBeGreaterThanOrEqual(10)
  const numbers = [...pages.join('\n').matchAll(/Paragraph (\d+)/g)].map(([, number]) => Number(number))
  // The numbers have to be 0 to 119 in this order, so a lost, doubled or misplaced paragraph
  // fails. One that is split between two pages still counts once, as its number stands only at its
  // start.
  expect(numbers).toEqual(lines.map((_, index) => index))
})
