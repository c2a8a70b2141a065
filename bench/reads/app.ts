/** The built app on a server of its own, and one person's browser, whose disk outlives its pages. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { findChromium } from '../../scripts/chromium.mjs'
import { build } from '../../scripts/prepare.mjs'
import { accounts } from '../../server/accounts'
import { start } from '../../server/server'

export async function until(isSo: () => Promise<boolean> | boolean): Promise<void> {
  for (const began = performance.now(); !(await isSo()); await sleep(100))
    if (performance.now() - began > 300_000) throw new Error(`Never came to be: ${isSo}`)
}

export const isIdle = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const { inProgress, todo, failed } = await tavrik.getSyncStatus()
    if (failed.length) throw new Error('A synchronisation has failed')
    return !inProgress && !todo.length
  })

export async function openApp() {
  const server = await start({ port: 0, data: ':memory:', client: join(build(), 'client') })
  const profile = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const people = accounts(server.runtime)
  const token = people.signInSample('mara')
  const address = `http://localhost:${server.port}/`

  return {
    ...server,
    token,
    act: server.runtime.actAs({ user: people.findCaller(token)?.user }),
    /** Each time in a browser that was just started: its store knows only what lies on the disk. */
    async visit<T>(run: (page: Page) => Promise<T>): Promise<T> {
      const context = await chromium.launchPersistentContext(profile, {
        executablePath: findChromium(),
        // Scroll bars are there to be drawn.
        ignoreDefaultArgs: ['--hide-scrollbars'],
      })
      try {
        await context.addCookies([{ name: 'access_token', value: token, url: address }])
        const page = await context.newPage()
        await page.goto(address)
        await page.waitForFunction(() => 'tavrik' in window)
        return await run(page)
      } finally {
        await context.close()
      }
    },
    async close(): Promise<void> {
      await server.stop()
      rmSync(profile, { recursive: true })
    },
  }
}

export async function keepOffline(page: Page, listIds: readonly number[]): Promise<void> {
  // Again where needed: the store leaves out a long list that it had begun to keep by itself.
  const keep = async (ids: readonly number[]) => {
    for (const listId of ids)
      if (!(await tavrik.getListSynchronization({ listId }))) await tavrik.activateListSyncForList({ listId })
    return (await Promise.all(ids.map(listId => tavrik.isListAvailableOffline({ listId })))).every(Boolean)
  }
  await until(() => page.evaluate(keep, listIds))
  await until(() => isIdle(page))
}
