/** The same workspace as eight people meet it, each with data of their own. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { accounts } from '../../server/accounts'
import { start } from '../../server/server'

export const people = [
  'owner',
  'administrator',
  'member',
  'contributor',
  'reader',
  'restricted to some fields',
  'restricted to some entries',
  'visitor',
] as const
export type OfferedPerson = (typeof people)[number]

/**
 * Whoever has no role here either never reaches the loop that reads it, as owner and visitor, or
 * loses the workspace there: the two restricted ones get in through the list alone.
 */
const workspaceRoles: { [Each in OfferedPerson]?: string } = {
  administrator: 'workspaceAdmin',
  member: 'workspaceUser',
  contributor: 'workspaceContributor',
  reader: 'readOnlyWorkspaceUser',
}

/** The sample workspace belongs to Mara. Amira comes in as the person, or nobody does. */
export async function openSampleAs(person: OfferedPerson, client: string) {
  // Each call has a folder of its own and, with port 0, a free port, so that several people can be
  // opened at once in one process.
  const data = mkdtempSync(join(tmpdir(), 'tavrik-offered-'))
  const server = await start({ port: 0, data, client })
  const url = `http://localhost:${server.port}`
  const { signInSample, findCaller } = accounts(server.runtime)
  const mara = signInSample('mara')
  // With the first request the sample is made.
  const headers = { authorization: `Bearer ${mara}` }
  await fetch(`${url}/api/v1/users/me/workspacesWithLists`, { headers }).then(answer => answer.json())
  const act = server.runtime.actAs({ user: findCaller(mara)?.user })
  const token = person === 'visitor' ? undefined : signInSample(person === 'owner' ? 'mara' : 'amira')
  // A visitor has no token, so Mara is looked up instead. That only satisfies the check below: for
  // a visitor no access is changed or made with this user.
  const user = findCaller(token ?? mara)?.user
  const { database } = server.runtime
  const findAll = (sql: string, ...values: number[]) =>
    database.prepare(sql).all(...values) as { id: number; uuid: string; shortId: string }[]
  const [list] = findAll("SELECT id, uuid, shortId FROM lists WHERE resourceType = 'taskList' ORDER BY id")
  if (!list || !user) throw new Error('The sample has no tasks')

  const workspaces = findAll('SELECT id, uuid, shortId FROM workspaces WHERE parentWorkspaceId IS NULL')
  // The first question mark gives way to a literal below, since `findAll` binds numbers only.
  // `replace` with a string changes just the first, and the other two take the workspace and the
  // user.
  const ofUser =
    'SELECT id, uuid, uuid AS shortId FROM accesses WHERE resourceType = ? AND resourceId = ? AND userId = ?'
  const roleId = workspaceRoles[person]
  if (person !== 'owner' && person !== 'visitor')
    for (const { id: workspaceId } of workspaces)
      for (const { uuid } of findAll(ofUser.replace('?', "'Workspace'"), workspaceId, user.id))
        if (roleId) act('UPDATE_WORKSPACE_ACCESS', { workspaceId }, { uuid, roleId })
        else act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid })
  const fields = findAll('SELECT id, uuid, uuid AS shortId FROM elements WHERE listId = ? ORDER BY id', list.id)
  // Shared by both restricted persons, each of whom adds one kind of restriction to it.
  const access = { uuid: createUUID(), userUUID: user.uuid, roleId: 'listUser' }
  if (person === 'restricted to some fields')
    act(
      'CREATE_LIST_ACCESS',
      { listId: list.id },
      { ...access, elementRestrictions: { mode: 'allowList', elementIds: fields.slice(0, 4).map(({ id }) => id) } },
    )
  if (person === 'restricted to some entries') {
    // In this block the name hides the exported list of persons. It is the first field by id of
    // the category Persons, and the filter looks for the current user in it.
    const [people] = findAll(
      `SELECT id, uuid, uuid AS shortId FROM elements WHERE listId = ? AND elementcategory = ${elementcategoriesByName.Persons.id} ORDER BY id`,
      list.id,
    )
    const filter = { AND: { TERMS: [{ elementId: people?.id, modus: 'containsCurrentUser' }] } }
    act('CREATE_LIST_ACCESS', { listId: list.id }, { ...access, entryRestrictions: { filter } })
  }
  if (person === 'visitor') act('PUBLISH_LIST', { id: list.id }, { roleId: 'readOnlyListUser' })

  return {
    url,
    // Signs in anew at each call, so that somebody whose session has ended gets another token.
    findToken: () => (person === 'visitor' ? undefined : signInSample(person === 'owner' ? 'mara' : 'amira')),
    /** Where to begin: what they lead to is found there. */
    screens: [`/c/${list.shortId}`, ...(person === 'visitor' ? [] : ['/'])],
    async stop(): Promise<void> {
      // The server goes first, since its data lies in the folder that is removed next.
      await server.stop()
      rmSync(data, { recursive: true, force: true })
    },
  }
}
