import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { hashOf } from '../accounts/tokens'
import { startServer } from '../testing'

test('a new notebook has its two lists, whose entries refer to each other both ways', async () => {
  const server = await startServer()
  const ask = server.signIn()
  const { id: workspaceAllId } = await ask('POST workspaces', { name: 'Ideas', resourceType: 'notebook' })
  const lists = await ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId })
  const [notes, tasks] = ['notesList', 'taskList'].map(type => lists.find(list => list.resourceType === type))
  if (!notes || !tasks) throw new Error('A list is missing')
  expect(notes.defaultViewModus).toBe(viewTypes.OUTLINE)

  const elements = findNotebookElements(await ask('GET lists/:listAllId/elements', { listAllId: notes.id }))
  expect(Object.entries(elements).filter(([, element]) => !element)).toEqual([])
  const keys = notebookKeysOf(elements)
  const add = async (listAllId: number, values: object) =>
    (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, { listAllId })).uuid
  const task = await add(tasks.id, {})
  const page = await add(notes.id, { [keys.text]: 'Paper', [keys.connected]: true })
  const referring = await add(notes.id, {
    [keys.text]: '[[Paper]]',
    [keys.connected]: true,
    [keys.mentions]: [page],
    [keys.tasks]: [task],
  })

  const read = (listAllId: number, uuid: string) =>
    ask('GET lists/:listAllId/entries/:entryAllId', { listAllId, entryAllId: uuid })
  expect(await read(notes.id, page)).toMatchObject({ [keys.mentionedBy]: [referring], [keys.connected]: true })
  expect(await read(notes.id, referring)).toMatchObject({ [keys.mentions]: [page], [keys.tasks]: [task] })
  expect(Object.values(await read(tasks.id, task))).toContainEqual([referring])
})

test('the start page opens the notebooks where the address names them', async () => {
  const client = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(client, { recursive: true }))
  writeFileSync(join(client, 'index.html'), '<script id="tavrik-globals" type="application/json">{}</script>')
  const { url } = await startServer({ client })
  const readPage = (host: string) =>
    new Promise<string>((resolve, reject) => {
      get(url, { headers: { host } }, answer => void text(answer).then(resolve, reject)).on('error', reject)
    })
  expect(await readPage('quillbrook.localhost:1')).toContain('"appType":"quillbrook"')
  expect(await readPage('localhost:1')).not.toContain('appType')
})

test('one app leads to the other, where whoever came is signed in, and nobody else', async () => {
  vi.stubEnv('TAVRIK_ADDRESS', 'https://app.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { url, port, signInSample, signIn, listen } = await startServer()
  type Cookies = Map<string, string>
  const open = (address: string, cookies: Cookies) =>
    new Promise<string>((resolve, reject) => {
      const [, host = '', path = ''] = /^\/\/([^/]+)(.+)/.exec(address) ?? []
      const isOfHost = (name: string) => name.startsWith(`${host} `)
      const cookie = [...cookies].flatMap(([name, value]) => (isOfHost(name) ? value : [])).join('; ')
      get(url + path, { headers: { host, cookie } }, answer => {
        answer.resume()
        for (const set of answer.headers['set-cookie'] ?? [])
          cookies.set(`${host} ${set.split('=')[0]}`, set.split(';')[0] ?? '')
        resolve(answer.headers.location ?? '')
      }).on('error', reject)
    })
  /** All places on the way, as a browser follows it. */
  async function follow(address: string, cookies: Cookies): Promise<string[]> {
    const location = await open(address, cookies)
    return /^\/\/[^/]+\/api\//.test(location) ? [location, ...(await follow(location, cookies))] : [location]
  }
  const way = (from: string, appType: string, next: string) =>
    `//${from}/api/v1/auth/apps/${appType}?next=${encodeURIComponent(next)}`
  const base = `localhost:${port}`
  const notebooks = `quillbrook.localhost:${port}`
  const session = `access_token=${signInSample()}`
  const own: Cookies = new Map([[`${base} access_token`, session]])

  const there = await follow(way(base, 'quillbrook', '/l/7?v=1'), own)
  expect(there.at(-1)).toBe(`//${notebooks}/l/7?v=1`)
  expect(own.get(`${notebooks} access_token`)).toMatch(/^access_token=.{20}/)
  // Back, where the first session still is.
  expect((await follow(way(notebooks, 'base', '//evil.example/'), own)).at(-1)).toBe(`//${base}/`)
  expect(own.get(`${base} access_token`)).toBe(session)

  // Else people could be led into the account of somebody else: with the key, or with all that a browser was told.
  const keyOf = async (address: string) => (await open(address, own)).replace(/^\/\/[^/]+/, `//${notebooks}`)
  const asked = there.find(place => place.includes('browser=')) as string
  const withoutCookie = asked.replace(/browser=[^&]+/, `browser=${hashOf('')}`)
  for (const cookies of [[], [[`${notebooks} app_arrival`, `app_arrival=${'x'.repeat(32)}`]]] as [string, string][][])
    for (const address of [asked, withoutCookie]) {
      const others: Cookies = new Map(cookies)
      expect(await open(await keyOf(address), others)).toMatch(/\/login\?errorCode=/)
      expect(others.has(`${notebooks} access_token`)).toBe(false)
    }
  const key = await keyOf(asked)
  expect([await open(key, own), await open(key, own)]).toEqual([
    `//${notebooks}/l/7?v=1`,
    expect.stringContaining('/login?'),
  ])

  // Signing out in one of them ends both, and an open page of the other hears of it.
  const tokenAt = (host: string) => own.get(`${host} access_token`)?.split('=')[1]
  const isIn = async (host: string) =>
    (await fetch(`${url}/api/v1/users/me`, { headers: { authorization: `Bearer ${tokenAt(host)}` } })).ok
  expect([await isIn(base), await isIn(notebooks)]).toEqual([true, true])
  const { heard } = await listen(tokenAt(base))
  await signIn(tokenAt(notebooks))('POST auth/logout')
  expect([await isIn(base), await isIn(notebooks)]).toEqual([false, false])
  await expect.poll(() => heard).toEqual([{ messagetype: 'sync', modelName: 'me' }])

  // A host or an app that somebody made up gets no key, nor does a guest.
  const leaves = (from: string, appType = 'quillbrook', cookie = `access_token=${signInSample()}`) =>
    open(way(from, appType, '/'), new Map([[`${from} access_token`, cookie]]))
  expect(await leaves('app.evil.example')).toBe('')
  expect(await leaves(base, 'constructor')).toBe('')
  expect(await open(`//${notebooks}/api/v1/auth/arrivals/app.evil.example`, own)).toBe('')
  expect(await leaves('app.example.org', 'quillbrook', '')).toBe('//quillbrook.example.org/')
  expect(await leaves('app.example.org')).toMatch(/^\/\/quillbrook\.example\.org\/api\//)
})
