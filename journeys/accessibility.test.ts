/** What people with a keyboard or a screen reader meet on the main screens, with the content of the sample. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import axe from 'axe-core'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

async function findSerious(page: Page): Promise<string[]> {
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run(document, { resultTypes: ['violations'] }),
  )
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`))
}

test('tables, boards, timelines and open entries can be used by everybody', async () => {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-accessibility-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const ask = app.signIn()
  const lists = (await ask('GET users/me/workspacesWithLists')).flatMap(({ lists }) => lists ?? [])
  const page = await app.visit('/home', { reducedMotion: 'reduce' })

  /** Which element tells that the view has its content. */
  const contents: Partial<Record<number, string>> = {
    [viewTypes.TABLE]: '[role=gridcell] .ui-check--task',
    [viewTypes.KANBAN]: '.tavrik-badge',
    [viewTypes.HIERARCHY]: '.tavrik-badge',
    [viewTypes.GANTT]: '.tavrik-gantt-view__bar',
  }
  const found: Record<string, string[]> = {}
  for (const list of lists.filter(({ resourceType }) => resourceType === 'taskList' || resourceType === 'project'))
    for (const view of await ask('GET users/me/lists/:listAllId/views', { listAllId: list.id })) {
      const content = contents[view.type]
      const name = `${list.name}, ${view.name}`
      if (!content || found[name]) continue
      await page.goto(`${app.url}/c/${list.shortId}?v=${view.shortId}`)
      await page.locator(content).first().waitFor()
      found[name] = await findSerious(page)
      if (view.type !== viewTypes.KANBAN) continue

      const card = page.locator('.tavrik-badge').first()
      await card.press('Enter')
      const details = page.locator('.tavrik-ui-dialog--entry')
      const hasFocus = () => details.evaluate(element => element.contains(document.activeElement))
      await expect.poll(hasFocus, { message: 'keys lead into the entry' }).toBe(true)
      found[`${name}, open entry`] = await findSerious(page)
      await page.keyboard.press('Escape')
      const isBack = () => card.evaluate(element => element === document.activeElement)
      await expect.poll(isBack, { message: 'and back to its card' }).toBe(true)
    }
  expect(Object.keys(found).length).toBeGreaterThan(4)
  await page.goto(`${app.url}/inbox`)
  await page.locator('.tavrik-notification__list').first().waitFor()
  found.Inbox = await findSerious(page)
  expect(found).toEqual(Object.fromEntries(Object.keys(found).map(name => [name, []])))
})
