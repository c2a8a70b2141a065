import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { List } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { type AskAs, startServer } from '../testing'

function makeFolder() {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-sample-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  return { data }
}
/** Without those for what is promised in chats of two. */
const readLists = async (ask: AskAs) =>
  (await ask('GET users/me/workspacesWithLists')).flatMap(({ resourceType, lists = [] }) =>
    resourceType === 'privateChat' ? [] : lists,
  )

test('whoever is the first to come finds lists with fields of every kind that people fill, shared with colleagues, once', async () => {
  const server = await startServer(makeFolder())
  const ask = server.signIn()
  const [lists] = await Promise.all([readLists(ask), ask('GET auth/currentuser')])
  // Areas add lists of their own.
  expect(lists.map(({ name }) => name)).toEqual(
    expect.arrayContaining(['Rebrand', 'Harbour Street café', 'Meeting notes', 'Suppliers', 'Studio calendar']),
  )
  expect(lists[0]?.name).toBe('Rebrand')
  expect(await readLists(server.signIn(server.signInSample('amira')))).toEqual(lists)

  const listAllId = (lists[0] as List).id
  const fields = await ask('GET lists/:listAllId/elements', { listAllId })
  const elements = fields.filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId })
  const filled = elements.filter(({ uuid, elementcategory }) => {
    const { sortKey } = elementcategoriesById[elementcategory]
    return entries.some(entry => [entry[`${uuid}_${sortKey}` as `${string}_value`]].flat().some(Boolean))
  })
  expect(filled).toEqual(elements)
})

test('all of it is in the language of the account, or of the browser', async () => {
  const server = await startServer(makeFolder())
  const token = server.signInSample()
  server.runtime.database.prepare(`UPDATE users SET settings = '{"language":"de"}'`).run()
  expect((await readLists(server.signIn(token))).map(({ name }) => name)).toContain('Café am Hafen')

  const other = await startServer(makeFolder())
  const headers = { 'accept-language': 'sv-SE,ja;q=0.8', authorization: `Bearer ${other.signInSample()}` }
  await fetch(`${other.url}/api/v1/auth/currentuser`, { headers })
  const rows = other.runtime.database.prepare('SELECT name FROM lists UNION SELECT name FROM elements').all()
  const names = rows.map(({ name }) => String(name))
  expect(names).toContain('港のカフェ')
  expect(names.filter(name => /^[\w ]+$/.test(name))).toEqual([])
})
