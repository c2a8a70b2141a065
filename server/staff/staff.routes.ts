import { readReasons } from '../accounts/leaving-reasons'
import { readPlatformBackgrounds } from '../backgrounds/backgrounds'
import { clients, registerClient, showClient } from '../oauth/clients'
import { organizations } from '../organizations/records'
import { defineRoutes } from '../routes'
import { freeze, unfreeze } from './cold-storage.service'
import { count } from './counting'
import { aboutPlatform, countUsers } from './figures'
import { transferDomain, transferUser, transferWorkspace } from './moving'
import {
  deleteUser,
  findOrganizations,
  findUser,
  findUserByAddress,
  readWorkspaces,
  resetSecondFactor,
  showOrganization,
} from './people'
import { changeTheme, createTheme, deleteTheme } from './themes'

const organizationOf = ({ path }: { path: { organizationId: number | string } }) => Number(path.organizationId) || 0
const userOf = ({ path }: { path: { userId: number | string } }) => Number(path.userId) || 0
const themeOf = ({ path }: { path: { backgroundId: number | string } }) => Number(path.backgroundId) || 0

/** `staff.guard.ts` has let only the platform's administrators come here. */
export default defineRoutes({
  ...Object.fromEntries(Object.keys(aboutPlatform).map(name => [name, count])),
  'GET admin/summary': ({ database }) => ({ users: countUsers(database) }),
  'GET admin/leaving-reasons': ({ database }) => readReasons(database),

  'GET users/find-user-by-email': ({ database, query }) => findUserByAddress(database, query.email),
  'GET users/:userId': call => findUser(call.database, userOf(call)),
  'DELETE users/:userId': call => deleteUser(call, userOf(call)),
  'DELETE users/:userId/twofactor/setup': call => resetSecondFactor(call, userOf(call)),
  'GET users/:userId/workspaces': call => readWorkspaces(call.database, userOf(call)),

  'GET admin/organizations': ({ database, query }) => findOrganizations(database, query),
  'GET admin/organizations/:organizationId': call => showOrganization(call.database, organizationOf(call)),
  'PUT admin/organizations/:organizationId'(call) {
    const { database, body, write } = call
    const id = organizationOf(call)
    return write(({ now }) => {
      const before = organizations.get(database, id)
      const after = organizations.change(database, id, { ...body, updated_at: now })
      return { result: showOrganization(database, id), changes: [{ resource: 'ORGANIZATION', before, after }] }
    })
  },
  'PUT admin/organizations/:organizationId/add-from-email-domain': call =>
    transferDomain(call, organizationOf(call), call.body.domain),
  'PUT admin/organizations/:organizationId/freeze': call => freeze(call, organizationOf(call)),
  'PUT admin/organizations/:organizationId/unfreeze': call => unfreeze(call, organizationOf(call)),
  'PUT admin/transfer/organizations/:organizationId/users/:userId': call =>
    transferUser(call, organizationOf(call), userOf(call)),
  'PUT workspaces/:workspaceId/organizations/:organizationId': call =>
    transferWorkspace(call, Number(call.path.workspaceId) || 0, organizationOf(call)),

  'GET admin/backgrounds': ({ database }) => readPlatformBackgrounds(database),
  'POST admin/backgrounds': call => createTheme(call, call.body),
  'PUT admin/backgrounds/:backgroundId': call => changeTheme(call, themeOf(call), call.body),
  'DELETE admin/backgrounds/:backgroundId': call => deleteTheme(call, themeOf(call)),

  'GET admin/oauth/first-party-clients': ({ database }) =>
    clients.findAll(database, 'isFirstParty = 1 ORDER BY id').map(showClient),
  'POST admin/oauth/first-party-clients': ({ database, user, body, write }) =>
    write(({ now }) => ({ result: registerClient(database, user, body, now, { isFirstParty: true }) })),
})
