/** A list of tasks on a running server, which everybody with one of these tokens may change. */
import { chunk } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { accounts } from '../server/accounts'
import { readElements } from '../server/elements/elements'
import type { Runtime } from '../server/runtime'
import { entries as manyEntries } from './entries'

/**
 * The first token is the owner's, who creates everything; the users of the others get access
 * before any entry exists. `uuids` has the order of the entries.
 */
export async function makeList(runtime: Runtime, tokens: readonly string[], count: number) {
  const [owner, ...others] = tokens.map(token => accounts(runtime).findCaller(token)?.user)
  const act = runtime.actAs({ user: owner })
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Team' })
  const list = await act(
    'CREATE_LIST',
    {},
    { name: 'Tasks', resourceType: 'taskList', workspaceId: workspaceId as number },
  )
  const listId = list.id
  for (const user of others) await act('CREATE_LIST_ACCESS', { listId }, { uuid: createUUID(), userUUID: user?.uuid })

  const elements = readElements(runtime.database, listId)
  // Fields get their uuids when the list is created, so the keys of the values can be put together
  // only now, from the roles of the fields.
  const keyOf = (role: string) => elements.find(({ resourceRole }) => resourceRole === role)?.uuid
  const key = `${keyOf('title')}_text` as const
  const entries = manyEntries(count).map(
    ({ id, title, due }): NewEntry => ({
      uuid: id,
      ...toValue(key, title),
      ...toValue(`${keyOf('dueDate')}_date`, due),
    }),
  )
  // In parts, one after another: 100,000 entries take ten calls, and 1000 take one.
  for (const some of chunk(entries, 10_000)) await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: some })
  return { listId, key, uuids: entries.map(({ uuid }) => uuid as string), title: elements[0] }
}
