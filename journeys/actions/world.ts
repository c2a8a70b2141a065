/** A server on which Mara owns a workspace with a list of tasks, and somebody who has one of the roles there. */
import { createHash } from 'node:crypto'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import type { SampleName } from '../../server/accounts/samples'
import { openList } from '../../server/lists/testing'

/**
 * Admin, member, comment-only and read-only have their role on the workspace, and the list lets it in. The others have
 * one on the list alone: the guest of the public list reads; the guest with the password is a member; so are the one
 * who sees only title and due date, and the one who sees only what is assigned to him.
 */
export const roles = [
  'owner',
  'admin',
  'member',
  'commentOnly',
  'readOnly',
  'publicGuest',
  'passwordGuest',
  'twoFields',
  'ownEntries',
  'stranger',
] as const
export type ActionRole = (typeof roles)[number]

const workspaceRoles: { [Each in ActionRole]?: string } = {
  admin: 'workspaceAdmin',
  member: 'workspaceUser',
  commentOnly: 'commentOnlyWorkspaceUser',
  readOnly: 'readOnlyWorkspaceUser',
}
/** They change when somebody only asks. */
const bookkeeping = ['clock', 'sessions', 'limits', 'activeDays', 'writes', 'sqlite_sequence']

export async function openWorld(role: ActionRole = 'owner') {
  const opened = await openList()
  const { runtime, people, listId, workspaceId, field } = opened
  const { database } = runtime
  /** Jonas has the role that is tried; the others are for cases that need somebody. */
  function person(name: SampleName): { token: string; user: User } {
    const token = opened.signInSample(name)
    return { token, user: people.findCaller(token)?.user as User }
  }
  const mara = person('mara')
  const act = runtime.actAs({ user: mara.user })

  async function admit(): Promise<{ token: string; user?: User }> {
    if (role === 'owner') return mara
    if (role === 'publicGuest') {
      await act('PUBLISH_LIST', { id: listId }, { roleId: 'readOnlyListUser' })
      return { token: '' }
    }
    if (role === 'passwordGuest') {
      const uuid = createUUID()
      const password = 'green7kettle'
      const access = {
        uuid,
        roleId: 'listUser',
        provider: 'password',
        providerData: { name: 'Guests', password, expires_at: null },
      }
      await opened.ask('POST lists/:listAllId/accesses', access, opened.list)
      return {
        token: (await opened.signIn('')('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId: uuid }))
          .token,
      }
    }
    const jonas = person('jonas')
    const access = { uuid: createUUID(), userUUID: jonas.user.uuid }
    const own = {
      AND: { TERMS: [{ elementId: field('assignments').id, filterPersons: [jonas.user.id], modus: 'contains' }] },
    }
    const restrictions = {
      twoFields: { elementRestrictions: { mode: 'allowList', elementIds: [field('title').id, field('dueDate').id] } },
      ownEntries: { entryRestrictions: { filter: own } },
    }
    if (role === 'twoFields' || role === 'ownEntries')
      await act('CREATE_LIST_ACCESS', { listId }, { ...access, roleId: 'listUser', ...restrictions[role] })
    else if (role !== 'stranger')
      await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, roleId: workspaceRoles[role] })
    return jonas
  }
  const asker = await admit()
  if (asker.token === undefined) throw new Error(`Nobody got in as ${role}`)

  return {
    ...opened,
    owner: mara,
    /**
     * Who is going to ask for the action. A case gives him his role where it makes a place of another kind, such as an
     * organization.
     */
    asker: { ...asker, role },
    person,
    /** Carries out an action on the server, as the owner. */
    act,
    addEntry: (title: string, values: EntryValues = {}): Promise<ListEntry> =>
      act(
        'CREATE_LIST_ENTRY',
        { listId, uuid: createUUID() },
        { ...toValue(`${field('title').uuid}_text`, title), ...values },
      ),
    /** Sends a file to this path of the API, as the owner. */
    async upload<Answer>(path: string, file: File): Promise<Answer> {
      const body = new FormData()
      body.set('file', file)
      return (
        await fetch(`${opened.url}/api/v1/${path}`, {
          method: 'POST',
          body,
          headers: { authorization: `Bearer ${mara.token}` },
        })
      ).json()
    },
    /** A text for each table, which is another one when anything in it is. */
    fingerprint(): Record<string, string> {
      const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all() as { name: string }[]
      const digest = (name: string) =>
        createHash('sha1')
          .update(JSON.stringify(database.prepare(`SELECT * FROM "${name}"`).all()))
          .digest('base64url')
      return Object.fromEntries(
        tables.filter(({ name }) => !bookkeeping.includes(name)).map(({ name }) => [name, digest(name)]),
      )
    },
  }
}
export type ActionWorld = Awaited<ReturnType<typeof openWorld>>
