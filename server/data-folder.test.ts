import { chmodSync, cpSync, mkdtempSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { accounts } from './accounts'
import { start } from './server'

async function openFolder() {
  const parent = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(parent, { recursive: true }))
  const data = join(parent, 'data')
  const begin = async (folder = data) => {
    const server = await start({ port: 0, data: folder })
    const headers = { authorization: `Bearer ${accounts(server.runtime).signInSample()}` }
    const ask = (path: string, options: RequestInit = {}) =>
      fetch(`http://localhost:${server.port}/api/v1/${path}`, {
        ...options,
        headers: { ...headers, ...options.headers },
      })
    return { ...server, ask }
  }

  const { ask, stop } = await begin()
  const rename = { method: 'PUT', headers: { 'content-type': 'application/json' }, body: '{"fullname":"Mara Holm"}' }
  expect((await ask('users/me', rename)).status).toBe(200)
  const form = new FormData()
  form.set('file', new File(['0123456789'], 'notes.txt', { type: 'text/plain' }))
  const { shortId } = await (await ask('files', { method: 'POST', body: form })).json()
  await stop()
  return { parent, data, begin, shortId }
}

test('a copy of the folder is a backup: in its place everything is there again, for its owner only', async () => {
  const { parent, data, begin, shortId } = await openFolder()
  const backup = join(parent, 'backup')
  cpSync(data, backup, { recursive: true })
  rmSync(data, { recursive: true })
  cpSync(backup, data, { recursive: true })
  const { ask, stop } = await begin()
  expect(await (await ask('auth/currentuser')).json()).toMatchObject({ fullname: 'Mara Holm' })
  expect(await (await ask(`files/${shortId}`)).text()).toBe('0123456789')
  await stop()
  expect(statSync(data).mode & 0o777).toBe(0o700)
})

const database = (folder: string) => join(folder, 'tavrik.sqlite')
test.each<[string, (folder: string) => void, string]>([
  ['emptied', folder => truncateSync(database(folder)), 'empty or missing'],
  ['lost', folder => rmSync(database(folder)), 'empty or missing'],
  [
    'overwritten',
    folder => {
      const bytes = readFileSync(database(folder))
      writeFileSync(database(folder), bytes.fill(7, 3 * 4096, 20 * 4096))
    },
    'damaged',
  ],
  ['no database', folder => writeFileSync(database(folder), 'x'.repeat(9000)), 'damaged'],
])('a database that is %s is told of at the start, and left as it is', async (_case, damage, sentence) => {
  const { data, begin } = await openFolder()
  damage(data)
  await expect(begin()).rejects.toThrow(sentence)
  await expect(begin()).rejects.toThrow(sentence)
})

// An administrator of the system may write everywhere.
test.skipIf(process.getuid?.() === 0).each(['.', 'tavrik.lock', 'tavrik.sqlite', 'files'])(
  'that %s in the folder can only be read is told of in a sentence',
  async name => {
    const { data, begin } = await openFolder()
    const closed = join(data, name)
    chmodSync(closed, 0o500)
    onTestFinished(() => chmodSync(closed, 0o700))
    await expect(begin()).rejects.toThrow('can not be written to')
  },
)
