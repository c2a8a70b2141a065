/** Who may do what, asked of the server itself: hiding a button is no protection. */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import type { AskAs } from '../testing'
import { openList } from './testing'

const tries = {
  seeList: (ask, { list }) => ask('GET lists/:listAllId', list),
  readEntries: (ask, { list }) => ask('POST lists/:listAllId/entries/filter', {}, list),
  createEntry: (ask, { list }) => ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list),
  updateEntry: (ask, { list, entry }) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', {}, { ...list, entryAllId: entry.uuid }),
  sortEntries: (ask, { list }) => ask('PUT lists/:listAllId/entries/sort', { orderBy: [] }, list),
  archiveEntry: (ask, { list, entry }) =>
    ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: entry.uuid }),
  renameList: (ask, { list }) => ask('PUT lists/:listAllId', { name: 'Ours' }, list),
  changeField: (ask, { list, field }) =>
    ask(
      'PUT lists/:listAllId/elements/:elementAllId',
      { name: 'Due' },
      { ...list, elementAllId: field('dueDate').uuid },
    ),
  seePeople: (ask, { list }) => ask('GET lists/:listAllId/accesses', list),
  share: (ask, { list, stranger }) =>
    ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: stranger }, list),
} satisfies Record<
  string,
  (
    ask: AskAs,
    opened: Awaited<ReturnType<typeof openList>> & { entry: ListEntry; stranger: string },
  ) => Promise<{ error?: { code: string } }>
>
type Try = keyof typeof tries

// biome-ignore format: a table
const allowed: Record<string, Try[]> = {
  listAdmin:           ['seeList', 'readEntries', 'createEntry', 'updateEntry', 'sortEntries', 'archiveEntry', 'renameList', 'changeField', 'seePeople', 'share'],
  listUser:            ['seeList', 'readEntries', 'createEntry', 'updateEntry', 'sortEntries', 'archiveEntry', 'seePeople'],
  listContributor:     ['seeList', 'readEntries', 'createEntry', 'updateEntry', 'sortEntries', 'seePeople'],
  commentOnlyListUser: ['seeList', 'readEntries', 'seePeople'],
  readOnlyListUser:    ['seeList', 'readEntries', 'seePeople'],
  writeOnlyListUser:   ['seeList', 'createEntry'],
  '':                  [],
}

test.each(Object.entries(allowed))('as %s', async (roleId, permitted) => {
  const opened = await openList()
  const { ask } = await opened.share('jonas', roleId)
  const { uuid: stranger } = await opened.share('kenji')
  const entry = await opened.ask('POST lists/:listAllId/entries', { uuid: createUUID() }, opened.list)
  for (const [name, attempt] of Object.entries(tries)) {
    const { error } = await attempt(ask, { ...opened, entry, stranger })
    // What somebody does not see is not there for him.
    const isHidden = !roleId || (roleId === 'writeOnlyListUser' && name === 'updateEntry')
    expect(error?.code, name).toBe(permitted.includes(name as Try) ? undefined : isHidden ? 'C2' : 'A5')
  }
})
