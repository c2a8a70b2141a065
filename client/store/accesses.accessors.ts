import { anyStringMatches, type Stop } from '#client/core'
import type { Access, UserWithAccess } from '#contract/accesses'
import type { IdentifiersFor } from '#contract/define'
import type { ResourceChanged } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { Blocks } from './building-blocks'
import { type AccessIdentifiers, convertAccessIdentifiers, makePermissionChecks } from './permissions'

type Options = { includeParentAccesses?: boolean }

/** Absent where the store only says that they are outdated. */
export const accessesIn = ({ changes }: ResourceChanged) =>
  (changes.changed ?? undefined) as readonly Access[] | undefined

function makeAccessAccessors({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder }: Blocks) {
  const follow = (resource: 'ACCESSES' | 'LIST', identifiers = {}) =>
    makeSubscribe({ resource, identifiers, transform: () => undefined })

  const accesses = () => ({ load: makeLoader('load', 'ACCESSES', {}, 'short'), subscribe: follow('ACCESSES') })
  const access = (identifiers: AccessIdentifiers) => ({
    async load() {
      const reference = convertAccessIdentifiers(identifiers)
      if (!reference) throw new TavrikError('NOT_FOUND')
      return makeLoader('load', 'ACCESS', reference)()
    },
  })
  const permissions = makePermissionChecks({
    loadAccess: identifiers => access(identifiers).load(),
    onAccessesChanged: accesses().subscribe,
    onListChanged: (id, callback) => follow('LIST', { id })(callback),
  })

  function listAccesses({ listId }: IdentifiersFor<'ACCESSES_PER_LIST'>) {
    const identifiers = { listId }
    return {
      ...makeLoaders('ACCESSES_PER_LIST', identifiers, ['load', 'resolveUsers']),
      subscribe: makeSubscribe({ resource: 'ACCESSES_PER_LIST', identifiers, transform: accessesIn }),
      create: makeActionBuilder(identifiers, 'CREATE_LIST_ACCESS'),
      update: makeActionBuilder(identifiers, 'UPDATE_LIST_ACCESS'),
      delete: makeActionBuilder(identifiers, 'DELETE_LIST_ACCESS'),
    }
  }
  function workspaceAccesses({ workspaceId }: IdentifiersFor<'ACCESSES_PER_WORKSPACE'>) {
    const identifiers = { workspaceId }
    return {
      ...makeLoaders('ACCESSES_PER_WORKSPACE', identifiers, ['load', 'resolveUsers']),
      subscribe: makeSubscribe({ resource: 'ACCESSES_PER_WORKSPACE', identifiers, transform: accessesIn }),
      create: makeActionBuilder(identifiers, 'CREATE_WORKSPACE_ACCESS'),
      update: makeActionBuilder(identifiers, 'UPDATE_WORKSPACE_ACCESS'),
      delete: makeActionBuilder(identifiers, 'DELETE_WORKSPACE_ACCESS'),
    }
  }

  const usersOf = (
    resource: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE',
    identifiers: object,
    resolveUsers: (options: Options) => Promise<UserWithAccess[]>,
  ) => ({
    load: (options: Options = {}) => resolveUsers(options),
    loadRegistered: async (options: Options = {}) =>
      (await resolveUsers(options)).filter(({ registered_at }) => registered_at),
    /** The callback gets those who have an access of their own there. */
    subscribe: makeSubscribe({ resource, identifiers, transform: () => resolveUsers({}) }) as (
      callback: (users: UserWithAccess[]) => void,
    ) => Stop,
  })

  return {
    accesses,
    access,
    listAccesses,
    workspaceAccesses,
    convertAccessIdentifiers,
    checkPermissionsForCurrentUser: permissions.checkPermissions,
    doesCurrentUserHavePermissions: permissions.hasPermissions,
    currentUser: () => permissions,
    list: ({ id }: IdentifiersFor<'LIST'>) => ({
      publish: makeActionBuilder({ id }, 'PUBLISH_LIST', payload => payload ?? {}),
      unpublish: makeActionBuilder({ id }, 'UNPUBLISH_LIST', () => ({})),
    }),

    listUsers({ listId }: IdentifiersFor<'ACCESSES_PER_LIST'>) {
      const resolveUsers = makeLoader('resolveUsers', 'ACCESSES_PER_LIST', { listId }, 'short')
      return {
        ...usersOf('ACCESSES_PER_LIST', { listId }, resolveUsers),
        replace: makeActionBuilder({ listId }, 'REPLACE_LIST_USER'),
        /** Finds the people of the workspace too, for those who may see them. */
        async search({ query, limit = 10 }: { query: string; limit?: number }) {
          const { workspaceId } = await makeLoader('load', 'LIST', { id: listId }, 'long')()
          const includeParentAccesses = await permissions.hasPermissions({
            workspaceId,
            permissions: ['getWorkspaceAccesses'],
          })
          const users = await resolveUsers({ includeParentAccesses })
          const found = users.filter(({ fullname, username }) => anyStringMatches([fullname, username], query))
          return { total: found.length, users: found.slice(0, limit) }
        },
      }
    },
    workspaceUsers: ({ workspaceId }: IdentifiersFor<'ACCESSES_PER_WORKSPACE'>) =>
      usersOf(
        'ACCESSES_PER_WORKSPACE',
        { workspaceId },
        makeLoader('resolveUsers', 'ACCESSES_PER_WORKSPACE', { workspaceId }, 'short'),
      ),
  }
}
export default makeAccessAccessors

declare module '#client/store' {
  interface AccessorAreas {
    accesses: ReturnType<typeof makeAccessAccessors>
  }
}
