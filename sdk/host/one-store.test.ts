import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import type { ThreadKind } from '#sdk/connect'
import { openApp, putOnDevice } from '../../journeys/testing'

/** Tabs of one browser, each with a thread for the store in this place, and a list in which they work. */
async function openTabs(place: ThreadKind, hasLocks: boolean) {
  const app = await openApp()
  const ask = app.signIn()
  const workspace = await ask('POST workspaces', { name: 'Work' })
  const { id: listId = 0 } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Tasks' },
    { workspaceAllId: workspace.uuid },
  )

  const prepare = (page: Page) =>
    page.addInitScript(
      ([place, hasLocks]) => {
        localStorage.setItem('tavrik-sdk-thread', place)
        if (!hasLocks) Object.defineProperty(Navigator.prototype, 'locks', { value: undefined })
      },
      [place, hasLocks] as const,
    )
  const isOpen = (page: Page) => page.getByLabel('Full name').waitFor()
  const open = async () => {
    const page = await keeper.context().newPage()
    await prepare(page)
    await page.goto(`${app.url}/profile`)
    await isOpen(page)
    return page
  }
  const keeper = await app.visit('/profile', {}, prepare)
  await isOpen(keeper)

  /** Answers with the uuid when the server has the entry. */
  const create = (page: Page) =>
    page.evaluate(async listId => {
      const uuid = crypto.randomUUID()
      await tavrik.dispatch(tavrik.entry({ listId, uuid }).create({}), { waitForServerResponse: true })
      return uuid
    }, listId)
  const entries = async () =>
    (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: listId })).map(({ uuid }) => uuid)
  return { keeper, others: await Promise.all([open(), open()]), create, entries, listId }
}

/**
 * For as long as it lives. In a task of its own, since the browser ends no worker that is busy with what a test asked.
 */
const hang = async (page: Page) => {
  await page.workers()[0]?.evaluate(() => {
    setTimeout(() => {
      for (;;);
    })
  })
}

test.each<[string, ThreadKind, boolean, (keeper: Page) => Promise<void>]>([
  ['its tab is closed', 'dedicated', true, page => page.close()],
  ['it no longer answers', 'dedicated', true, hang],
  ['its tab is closed in a browser without locks', 'page', false, page => page.close()],
])(
  'the other tabs go on when the one that keeps the store is gone in the middle of edits: %s',
  async (_case, place, hasLocks, end) => {
    const { keeper, others, create, entries } = await openTabs(place, hasLocks)
    const before = await create(keeper)
    const made = Array.from({ length: 20 }, (_, index) => create(others[index % 2 ? 1 : 0]))
    await made[3]
    await end(keeper)
    made.push(create(others[0]))
    const uuids = [before, ...(await Promise.all(made))]
    if (!keeper.isClosed()) uuids.push(await create(keeper))
    expect((await entries()).sort()).toEqual(uuids.sort())
  },
)

test('the changes of a transaction go with the tab that had it open', async () => {
  const { keeper, others, listId } = await openTabs('dedicated', true)
  await others[0].evaluate(listId => {
    void tavrik.runInTransaction(async ({ transactionId }) => {
      await tavrik.dispatch(tavrik.entry({ listId, uuid: crypto.randomUUID() }).create({}), {
        transactionId,
        waitForServerResponse: false,
      })
      await new Promise(() => {})
    })
  }, listId)
  const countOpen = () => keeper.evaluate(() => tavrik.getQueue().filter(({ transactionId }) => transactionId).length)
  await expect.poll(countOpen).toBe(1)
  await others[0].close()
  await expect.poll(countOpen).toBe(0)
})

test.each<ThreadKind>(['dedicated', 'page'])(
  'a store begins anew when one that is over has claimed the device after it: %s',
  async place => {
    const { keeper, create, entries } = await openTabs(place, true)
    await putOnDevice(keeper, 'tavrik-queue', 'values', { 'writer-term': 100 })
    const uuid = await create(keeper)
    expect(await entries()).toEqual([uuid])
  },
)

test('the store runs in a browser that refuses locks', async () => {
  const app = await openApp()
  const page = await app.visit('/profile', {}, page =>
    page.addInitScript(() => {
      localStorage.setItem('tavrik-sdk-thread', 'page')
      LockManager.prototype.request = () => Promise.reject(new DOMException('The request was denied.', 'SecurityError'))
    }),
  )
  expect(await page.getByLabel('Full name').inputValue()).toBe('Mara Lindqvist')
})
