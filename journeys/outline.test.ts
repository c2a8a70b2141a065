/** A page of a notebook, written by keys alone, with and without a connection. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

const notebook = { app: 'quillbrook' } as const

/** The blocks of the open page as they are read, deeper ones further in. */
const outlineOf = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('.tavrik-outline:not(.tavrik-outline--part) [role=treeitem]')]
      .filter(row => row.style.visibility !== 'hidden')
      .sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)
      .map(row => {
        const text = row.querySelector('.tavrik-outline__painted, .tavrik-outline-view__row__text')?.textContent ?? ''
        return '  '.repeat(Number(row.ariaLevel) - 1) + text.replace('\u200b', '')
      }),
  )

test('thirty blocks are typed at full speed, split, joined and moved, partly offline, and are the same for everybody', {
  timeout: 400_000,
}, async () => {
  const app = await openApp()
  const [ask, askAsJonas] = (['mara', 'jonas'] as const).map(name => app.signIn(app.signInSample(name)))
  if (!ask || !askAsJonas) throw new Error('Nobody is there')
  for (const each of [ask, askAsJonas]) await each('POST users/me/apps', { appType: 'quillbrook' })
  const { id: workspaceAllId } = await ask('POST workspaces', { name: 'Print shop', resourceType: 'notebook' })
  const { uuid: userUUID } = await askAsJonas('GET users/me')
  await ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID }, { workspaceAllId })
  const tall = { viewport: { width: 1200, height: 1800 } }
  const mara = await app.visit('/home', { ...notebook, ...tall })
  const { keyboard } = mara
  await mara.getByText('Print shop').first().click()
  await mara.getByRole('button', { name: 'New page' }).click()
  await mara.locator('.tavrik-outline__field').and(mara.locator(':focus')).waitFor()

  const expected: string[] = []
  await keyboard.type('Print run\n')
  const writeSome = async (from: number, to: number) => {
    for (let part = from; part < to; part++) {
      await keyboard.type(`Part ${part}\n`)
      await keyboard.press('Tab')
      await keyboard.type('first step\nsecond step\n')
      await keyboard.press('Shift+Tab')
      expected.push(`Part ${part}`, '  first step', '  second step')
    }
  }
  await writeSome(0, 5)
  app.faults.cut(true)
  await writeSome(5, 10)
  // The empty last one goes, its neighbour is split and joined again, and then stands two rows higher.
  await keyboard.press('Backspace')
  for (let letter = 0; letter < 4; letter++) await keyboard.press('ArrowLeft')
  await keyboard.press('Enter')
  await keyboard.type('last ')
  await keyboard.press('Home')
  await keyboard.press('Backspace')
  await keyboard.press('Alt+ArrowUp')
  expected.splice(-2, 2, '  second last step', '  first step')
  await keyboard.press('Escape')
  await expect.poll(() => outlineOf(mara)).toEqual(expected)

  app.faults.cut(false)
  await expect.poll(() => mara.evaluate(() => tavrik.isQueueEmpty())).toBe(true)
  await mara.reload()
  await expect.poll(() => outlineOf(mara)).toEqual(expected)
  const jonas = await app.visitAs('jonas', new URL(mara.url()).pathname, { ...notebook, ...tall })
  await expect.poll(() => outlineOf(jonas)).toEqual(expected)
})
