/**
 * What befalls a device while changes wait on it, with the browser's own database and the real server. After each,
 * every change is on the server exactly once, or is shown to the person who made it.
 */
import type { Page } from 'playwright'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../server/lists/testing'
import { press, useMenu } from './account-steps'
import { browser, client, maxTestWaitMs, putOnDevice, tokenCookieFor } from './testing'

/** The store runs in the page, so that a test can reach its database and its requests. Jonas works in Mara's list. */
async function openDevice() {
  const world = await openList({ client })
  const { ask, list, listId, field, faults, runtime, url } = world
  const jonas = await world.share('jonas', 'listAdmin')
  const titled = (title: string): EntryValues => toValue(`${field('title').uuid}_text`, title)
  // Not made by Jonas, so it does not count among his changes, and `countChanges` starts at 0.
  const milk = {
    listId,
    uuid: (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...titled('Milk') }, list)).uuid,
  }
  const context = await browser.newContext({ locale: 'en' })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  // Set before any script of a page runs. With the store in the page itself, `tavrik`, `fetch` and
  // the database methods that the tests replace are the ones it uses; replacing them in the window
  // would not reach a worker.
  await context.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'page'))
  const logged: Promise<unknown>[] = []
  // The arguments are read as soon as they come, since they cannot be fetched any more once their
  // page is gone. One that cannot be read becomes undefined instead of failing the test.
  context.on('console', message =>
    logged.push(
      Promise.all(message.args().map(each => each.jsonValue().catch(() => {}))),
      Promise.resolve(message.text()),
    ),
  )

  await context.addCookies([tokenCookieFor(url, jonas.token)])
  async function open(): Promise<Page> {
    const page = await context.newPage()
    await page.goto(`${url}/profile`)
    // The form is there only when the app has started, so a test can call the store from here on.
    await page.getByLabel('Full name').waitFor()
    return page
  }
  // The methods look up `device.page` at each call and thus reach the new page after `restart`. A
  // test that takes `page` out of the device keeps the old one, and must not restart.
  const device = {
    ...world,
    jonas,
    milk,
    titled,
    logged,
    page: await open(),
    /** The window is gone from one moment to the next. Nothing gets through until then. */
    async restart(meanwhile?: (page: Page) => Promise<unknown>): Promise<void> {
      // The page closes before the connection returns. The other way round, the old page could
      // still send the waiting change, and the restart would have nothing left to do.
      await device.page.close()
      faults.cut(false)
      if (meanwhile) {
        // Has the same origin and so the same storage, which `meanwhile` can alter before `open`
        // starts the app on it.
        const page = await context.newPage()
        await page.goto(`${url}/api/v1/nothing`)
        await meanwhile(page)
        await page.close()
      }
      device.page = await open()
    },
    // Resolves without waiting for the server, so it works offline too. It rejects if the change
    // cannot be kept in the queue.
    rename: (title: string) =>
      device.page.evaluate(([milk, values]) => tavrik.dispatch(tavrik.entry(milk).update(values)), [
        milk,
        titled(title),
      ] as const),
    queue: () => device.page.evaluate(() => tavrik.getQueue().map(({ error }) => (error ? 'failed' : 'waiting'))),
    // Asks the server directly and not through his page, whose copy shows a change before it is
    // sent.
    onServer: () => ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: milk.uuid }),
    /** Each time that the server carried out one of his changes, it has noted that. */
    countChanges: () =>
      runtime.database
        .prepare('SELECT id FROM activities WHERE userId = ? AND listEntryId IS NOT NULL')
        .all(jonas.userId).length,
    /** Everything that the browser keeps for this origin, as one text. */
    readAll: () => device.page.evaluate(readStorage),
  }
  // Without a whole copy of the list on the device, the changes made offline would have nothing to
  // work on.
  await expect.poll(() => device.page.evaluate(listId => tavrik.isListAvailableOffline({ listId }), listId)).toBe(true)
  return device
}
type Device = Awaited<ReturnType<typeof openDevice>>

/** Runs in the page. */
async function readStorage(): Promise<string> {
  const answerOf = <T>(request: IDBRequest<T>) =>
    new Promise<T>(resolve => request.addEventListener('success', () => resolve(request.result)))
  // Spreading a storage object copies its keys and values, and `document.cookie` adds the cookies
  // that scripts can see.
  const all: unknown[] = [{ ...localStorage }, { ...sessionStorage }, document.cookie]
  for (const { name = '' } of await indexedDB.databases()) {
    const database = await answerOf(indexedDB.open(name))
    for (const store of database.objectStoreNames)
      all.push(await answerOf(database.transaction(store).objectStore(store).getAll()))
    // `readAll` also runs just before and after signing out, where a connection left open could
    // block the deletion of the database.
    database.close()
  }
  // JSON writes a Map as {} and would hide what it holds. As pairs, a Map from “a” to 1 becomes
  // [["a",1]], so its words can be found.
  return JSON.stringify(all, (_, value) => (value instanceof Map ? [...value] : value))
}

/** The browser does this in the place of such writes, from now on or `once`. */
const breakWrites = (
  page: Page,
  database: string,
  method: 'put' | 'delete' | 'clear',
  error: string,
  times: 'always' | 'once' = 'always',
) =>
  page.evaluate(
    ([database, method, error, times]) => {
      // Replaced in this page alone: a page opened by `restart` has the browser's own method
      // again, so what failed before can succeed there.
      const write = IDBObjectStore.prototype[method] as (...given: unknown[]) => never
      IDBObjectStore.prototype[method] = function (this: IDBObjectStore, ...given: unknown[]) {
        if (this.transaction.db.name !== database) return write.apply(this, given)
        // Put back before the throw, so that the very next write, such as that of a second
        // attempt, goes through.
        if (times === 'once') IDBObjectStore.prototype[method] = write
        throw new DOMException('No', error)
      }
    },
    [database, method, error, times] as const,
  )

async function renameOffline({ faults, rename }: Device): Promise<void> {
  // Cut first, since the store would otherwise send the change at once.
  faults.cut(true)
  await rename('Oat milk')
}
const isOnServer = (device: Device) => expect.poll(async () => (await device.onServer()).displayString).toBe('Oat milk')

async function retryByDialog(device: Device): Promise<void> {
  const dialog = device.page.getByRole('alertdialog').or(device.page.getByRole('dialog'))
  // The person must be offered the way out as well as the second attempt, so both buttons have to
  // be there.
  await dialog.getByRole('button', { name: /discard|drop/i }).waitFor()
  await dialog.getByRole('button', { name: /again|retry/i }).click()
}

// Each case makes the same change, “Oat milk”, and does to the device what its name says. The
// common checks below then ask for one change on the server, an empty queue and the new title in
// the store.
test.each<[string, (device: Device) => Promise<unknown>]>([
  [
    'it is made offline, and the browser starts anew',
    async device => {
      await renameOffline(device)
      await device.restart()
    },
  ],
  [
    'the browser crashes before it has kept the answer',
    async device => {
      await device.page.evaluate(() => {
        const { fetch } = window
        window.fetch = (...asked) =>
          // Not what the page keeps by itself: the change would wait behind it.
          fetch(...asked).then(answer =>
            asked[1]?.method === 'PUT' && String(asked[0]).includes('/entries/') ? new Promise(() => {}) : answer,
          )
      })
      await device.rename('Oat milk')
      // Waits until the server has carried out the change, whose answer the page never sees. The
      // restart then sends it a second time, and the count of 1 at the end shows that it was not
      // carried out twice.
      await isOnServer(device)
      await device.restart()
    },
  ],
  [
    'the browser crashes between keeping the answer and clearing the queue',
    async device => {
      await breakWrites(device.page, 'tavrik-queue', 'delete', 'UnknownError')
      await device.rename('Oat milk')
      // Empty in the memory of the page, whereas the stored change could not be deleted. The mark
      // on it, checked next, is what the restart finds.
      await expect.poll(device.queue).toEqual([])
      expect(await device.readAll()).toContain('"wasSent":true')
      await device.restart()
    },
  ],
  [
    'the device has no room for the answer',
    async device => {
      // The answer cannot be written to the copy of the list, yet the change is done and must not
      // stay in the queue.
      await breakWrites(device.page, 'tavrik-offline-storage', 'put', 'QuotaExceededError')
      await device.rename('Oat milk')
      await expect.poll(device.queue).toEqual([])
      await device.restart()
    },
  ],
  [
    'the device has no room for the change, says so, and it is made again',
    async device => {
      await breakWrites(device.page, 'tavrik-queue', 'put', 'QuotaExceededError')
      // A change that cannot be kept must fail for the caller, not seem accepted. It must not
      // reach the server either: with the second attempt after the restart, the count would
      // otherwise be 2.
      await expect(device.rename('Oat milk')).rejects.toThrow()
      await device.page
        .getByText(/space|storage/i)
        .first()
        .waitFor()
      await device.restart()
      await device.rename('Oat milk')
    },
  ],
  [
    'the disk of the server is full',
    async device => {
      device.faults.fillDisk(true)
      await device.rename('Oat milk')
      // What the page keeps by itself, such as the lists seen last, may stand behind it.
      await expect.poll(device.queue).toContain('failed')
      // There has to be room again before the retry, or it would fail like the first attempt.
      device.faults.fillDisk(false)
      await retryByDialog(device)
    },
  ],
  [
    'the copy on the device is of another version',
    async device => {
      await renameOffline(device)
      // Written while no store is open, so that the next one finds a copy with that version and
      // has to drop it whole. The renaming waits in “tavrik-queue”, a database of its own, and has
      // to outlive this.
      await device.restart(page =>
        putOnDevice(page, 'tavrik-offline-storage', 'keyValue', { 'db-version': 34, left: 'of the version before' }),
      )
      expect(await device.readAll()).not.toContain('of the version before')
    },
  ],
  [
    'its answer gets lost while a form waits for it',
    async ({ page, milk, titled }) => {
      // Not by the server: the browser sends a request again by itself when a connection ends that it had kept open.
      await page.evaluate(() => {
        const { fetch } = window
        window.fetch = async (...asked) => {
          if (asked[1]?.method !== 'PUT' || !String(asked[0]).includes('/entries/')) return fetch(...asked)
          // Put back before the request goes out, so that just this one answer is lost and the
          // next attempt of the store gets through.
          window.fetch = fetch
          // Fails only after the server has answered, so the change is already made there. The
          // error is of the kind that `fetch` gives when the network fails.
          return fetch(...asked).then(() => Promise.reject(new TypeError('Failed to fetch')))
        }
      })
      // With these options the call settles after the server's answer and hands errors to the
      // caller. The case thus fails if the lost answer reaches the form as an error.
      const options = { waitForServerResponse: true, manualErrorHandling: true }
      await page.evaluate(([milk, values, options]) => tavrik.dispatch(tavrik.entry(milk).update(values), options), [
        milk,
        titled('Oat milk'),
        options,
      ] as const)
    },
  ],
])('a change is on the server once and on the screen when %s', async (_case, befall) => {
  // The server says why it failed.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const device = await openDevice()
  await befall(device)
  await isOnServer(device)
  await expect.poll(device.queue).toEqual([])
  await expect
    .poll(() => device.page.evaluate(async milk => (await tavrik.entry(milk).load())?.displayString, device.milk))
    .toBe('Oat milk')
  // Counted last, when the queue is empty and no further attempt can follow. Counted sooner, a
  // second execution might still be on its way.
  expect(device.countChanges()).toBe(1)
})

test('a batch that is refused changes nothing, is asked about after a restart too, and then arrives whole', async () => {
  const device = await openDevice()
  const { faults, milk, titled, listId } = device
  // Refuses the first attempt alone; the one made from the dialog gets through.
  faults.refuseNext('POST actions', 'API_LIMIT_EXCEEDED')
  // Both changes carry the same transaction and so go out as one request, which the server takes
  // or refuses as a whole.
  await device.page.evaluate(
    ([milk, renamed, listId, added]) =>
      tavrik.runInTransaction(async transaction => {
        await tavrik.dispatch(tavrik.entry(milk).update(renamed), transaction)
        await tavrik.dispatch(tavrik.entry({ listId, uuid: crypto.randomUUID() }).create(added), transaction)
      }),
    [milk, titled('Oat milk'), listId, titled('Bread')] as const,
  )
  // The failure must be stored before the window goes, as the question after the restart can come
  // from nowhere else.
  await expect.poll(device.readAll).toContain('"code":"D2"')
  await device.restart()
  // What the page keeps by itself may stand behind them.
  await expect.poll(async () => (await device.queue()).slice(0, 2)).toEqual(['failed', 'waiting'])
  // Neither half was carried out: the renaming did not slip through without the new entry.
  expect(device.countChanges()).toBe(0)
  // The retry succeeds on the server, but its answer is lost, so the store sends the batch once
  // more. Two changes must then count as 2; carried out twice they would make 4.
  faults.loseNextAnswer('POST actions')
  await retryByDialog(device)
  await expect.poll(device.queue).toEqual([])
  expect(device.countChanges()).toBe(2)
})

test('an upload that a crash breaks off goes on after the restart, and is there once with all its bytes', async () => {
  const device = await openDevice()
  const { faults, milk, field, url, jonas } = device
  const elementUUID = field('files').uuid
  const length = 3_000_000
  // The limit belongs to this page and ends with it. At 100,000 bytes a second the 3,000,000 bytes
  // take about 30 seconds, so the restart falls in the middle of the upload, and the new page
  // sends at full speed.
  const session = await device.page.context().newCDPSession(device.page)
  await session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: -1,
    uploadThroughput: 100_000,
  })
  // Set up before the upload is asked for, so that its request cannot be missed.
  const sending = device.page.waitForRequest(/\/files$/)
  await device.page.evaluate(
    ([identifiers, elementUUID, length]) => {
      // The file is made in the page, as a File cannot be handed over as an argument. Each “x” is
      // one byte, so the length of the text is also the size of the file.
      const payload = {
        uuid: crypto.randomUUID(),
        elementUUID,
        file: new File(['x'.repeat(length)], 'recipe.txt', { type: 'text/plain' }),
      }
      return tavrik.dispatch(
        { action: 'UPLOAD_FILE_FOR_LIST_ENTRY', identifiers, payload },
        { waitForServerResponse: false },
      )
    },
    [milk, elementUUID, length] as const,
  )
  await sending
  const files = async () => ((await device.onServer())[`${elementUUID}_filesData`] ?? []) as { id: number }[]
  // The request is under way, but the server has no file yet: the crash really breaks something
  // off.
  expect(await files()).toEqual([])

  // The upload after the restart loses its answer too, so it is sent again. It still has to leave
  // a single file.
  faults.loseNextAnswer('POST lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files')
  await device.restart()
  await expect.poll(device.queue).toEqual([])
  const [file, ...others] = await files()
  const stored = await fetch(`${url}/api/v1/files/${file?.id}`, { headers: { authorization: `Bearer ${jonas.token}` } })
  expect([(await stored.text()).length, others]).toEqual([length, []])
})

test('a password is in no database, log, event or error, whatever becomes of its change', async () => {
  // Replaced before anything is sent, so that all calls from here on are recorded.
  const serverLog = vi.spyOn(console, 'error').mockImplementation(() => {})
  const device = await openDevice()
  const { faults, listId, runtime, page } = device
  const password = 'green7kettle'
  const steps = new Set<string | undefined>()
  page.on(
    'request',
    request =>
      request.method() === 'POST' &&
      /accesses$/.test(request.url()) &&
      steps.add(request.headers()['tavrik-action-step']),
  )
  faults.refuseNext('POST lists/:listAllId/accesses', 'API_LIMIT_EXCEEDED')

  const told = await page.evaluate(
    async ([listId, password]) => {
      const told: unknown[] = []
      // A clone holds the queue as it was at that moment, including a password that a later state
      // would no longer show.
      tavrik.onQueueChange(queue => told.push(structuredClone(queue)))
      // Message and stack of an error are not enumerable, so spreading it would lose them, and
      // with them a password they might quote. Successful answers are noted as well, and the
      // promise does not reject, so the steps after it still run.
      const note = (answer: Promise<unknown>) =>
        answer.catch(error => ({ ...error, message: error.message, stack: error.stack })).then(each => told.push(each))
      const uuid = crypto.randomUUID()
      const options = { waitForServerResponse: true, manualErrorHandling: true }
      const share = (providerData: object) =>
        tavrik.dispatch(
          {
            action: 'CREATE_LIST_ACCESS',
            identifiers: { listId },
            payload: { uuid, provider: 'password', providerData },
          } as never,
          options,
        )
      // The password with “!” still contains the one that is searched for, so a leak of either is
      // found. This request meets the refusal set up above; the next has a number for a name, and
      // the third is in order.
      await note(share({ name: 'Guests', password: `${password}!` }))
      await note(share({ name: 5, password }))
      await note(share({ name: 'Guests', password }))
      await note(tavrik.login({ emailOrUsername: 'mara', password }))
      await note(tavrik.authenticatePasswordProtectedAccess({ accessAllId: 'none', password }))
      // This one stays in the queue, with its failure.
      await tavrik.dispatch(
        { action: 'CREATE_EMAIL', identifiers: {}, payload: { email: 'jo@example.org', password } },
        { waitForServerResponse: false },
      )
      return told
    },
    [listId, password] as const,
  )
  await expect.poll(device.queue).toEqual(['failed'])
  const tables = runtime.database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all() as {
    name: string
  }[]
  const places = {
    'events and errors': JSON.stringify([told, await page.evaluate(() => tavrik.getQueue())]),
    'the device': await device.readAll(),
    "the browser's log": JSON.stringify(await Promise.all(device.logged)),
    "the server's log": JSON.stringify(serverLog.mock.calls),
    "the server's database": JSON.stringify(
      tables.map(({ name }) => runtime.database.prepare(`SELECT * FROM "${name}"`).all()),
    ),
  }
  // Yields the names of the places where the password was found, so a failure says where to look.
  expect(Object.entries(places).flatMap(([place, text]) => (text.includes(password) ? place : []))).toEqual([])
  // Proves that the search had something to look through: the shared name is in the events, and
  // the failed change is on the device. Empty dumps would pass the check above as well.
  expect([places['events and errors'].includes('Guests'), places['the device'].includes('CREATE_EMAIL')]).toEqual([
    true,
    true,
  ])
  // The server keeps the names of steps: they say nothing of the password.
  expect([...steps]).toEqual([expect.any(String)])
})

test.each<[string, (device: Device) => Promise<unknown>]>([
  ['signs out', ({ page }) => page.evaluate(() => tavrik.logout())],
  ['is signed out from elsewhere', ({ page }) => page.evaluate(() => tavrik.internalLogout())],
  [
    'is followed by somebody else',
    ({ page, signInSample }) => page.evaluate(token => tavrik.loginViaToken({ token }), signInSample('kenji')),
  ],
])('nothing of his work stays on the device of somebody who %s', async (_case, leave) => {
  const device = await openDevice()
  await device.rename('Oat milk')
  await device.rename('Rice milk')
  await expect.poll(device.queue).toEqual([])
  // Each word counts once, however often it is stored. Without a match, `match` gives null, and a
  // Set of null is empty, so the result is [].
  const find = async () =>
    [...new Set((await device.readAll()).match(/Oat milk|Rice milk|Tasks|In progress|Lindqvist/g))].sort()
  // All five words have to be on the device first, the replaced title “Oat milk” among them.
  // Otherwise finding none afterwards would prove nothing.
  await expect.poll(find).toHaveLength(5)
  // Signing out can load another page and break off the call that runs in this one, so its failure
  // is no result.
  await leave(device).catch(() => {})
  // While the page changes, reading may fail. The error then becomes a text, which is not equal to
  // [], and the poll goes on.
  await expect.poll(() => find().catch(String)).toEqual([])
})

test.each([
  ['what was typed when a window crashed', 'tavrik-typing', 'delete'],
  ['the copies of his lists', 'tavrik-offline-storage', 'clear'],
] as const)(
  'somebody who signs out hears that the browser did not delete %s, and can try again',
  async (_case, database, method) => {
    const { page, readAll } = await openDevice()
    // The database for typed texts has to exist before an entry is put into it.
    await expect.poll(() => page.evaluate(async () => JSON.stringify(await indexedDB.databases()))).toContain('typing')
    const { uuid } = await page.evaluate(() => tavrik.currentUser().load())
    // Stands for a window that crashed with his text still in it, kept under his own UUID so that
    // signing out has to delete it.
    await putOnDevice(page, 'tavrik-typing', 'windows', { crashed: { userUuid: uuid, texts: ['Order the ropes'] } })
    // Fails once, after the entry above is written: the first sign-out meets the error, and “Try
    // again” finds the method restored.
    await breakWrites(page, database, method, 'UnknownError', 'once')
    await useMenu(page, 'Sign out')
    await page.getByText('Your data is still on this device').waitFor()
    await press(page, 'Try again')
    await page.getByRole('heading', { name: 'Sign in' }).waitFor()
    // The second attempt must clear both databases, not just the one that failed: the typed text,
    // the entry and the name all have to be gone.
    expect((await readAll()).match(/Order the ropes|Milk|Lindqvist/g)).toBeNull()
  },
)
