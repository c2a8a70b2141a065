/**
 * The parts of the API, as the menu has them, and what each request is called there. One without a title stands in the
 * part that its address names, under its method and path.
 */
import type { RequestName } from '#contract/define'

/** What the contract doesn't describe, since it takes or gives no JSON. */
export type FileRequestName =
  | 'GET oauth/authorize'
  | 'POST oauth/token'
  | 'GET files/:fileAllId'
  | 'GET files/:fileAllId/thumbnail'
  | 'GET files/:fileAllId/convert'
  | 'GET lists/:listAllId/ical/:icalHash'
export type DocumentedName = RequestName | FileRequestName

export interface Group {
  title: string
  /** In Markdown. */
  description?: string
  /** First segments of the addresses of those that have no title. */
  covers: readonly string[]
  routes: { readonly [Name in DocumentedName]?: string }
}

export const groups = {
  authentication: {
    title: 'Authentication',
    covers: ['auth', 'oauth', 'captcha', 'emails'],
    routes: {
      'GET oauth/authorize': 'User Authorization Endpoint',
      'POST oauth/token': 'Token Exchange Endpoint',
      'GET auth/currentuser': 'Get the user of a session',
      'POST auth/login': 'Sign in',
      'POST auth/login/code': 'Sign in with a code',
      'POST auth/logout': 'Sign out',
      'POST auth/logout/others': 'End all other sessions',
      'POST auth/register': 'Create an account',
      'POST auth/passwordreset/init': 'Ask for a new password',
      'POST auth/passwordreset/finish': 'Set a new password',
      'GET oauth/clients': 'Get own OAuth clients',
      'POST oauth/clients': 'Register an OAuth client',
      'PUT oauth/clients/:clientId': 'Update an OAuth client',
      'DELETE oauth/clients/:clientId': 'Delete an OAuth client',
      'POST oauth/clients/:clientId/secret': 'Renew the secret of an OAuth client',
      'GET oauth/grants': 'Get applications with access to the account',
      'DELETE oauth/grants/:clientId': 'Take back the access of an application',
    },
  },
  access: {
    title: 'Access',
    covers: [],
    routes: {
      'GET users/me/accesses': 'Get user accesses',
      'GET users/me/matching-accesses/:userAllId': 'Get shared accesses',
      'GET lists/:listAllId/accesses': 'Get accesses of list',
      'POST lists/:listAllId/accesses': 'Share list',
      'PUT lists/:listAllId/accesses/:accessAllId': 'Change access to list',
      'DELETE lists/:listAllId/accesses/:accessAllId': 'Remove access to list',
      'GET lists/:listAllId/invites': 'Get open invitations to list',
      'POST lists/:listAllId/invites': 'Invite to list',
      'PUT lists/:listAllId/users/:userId/replace': 'Replace member of list',
      'PUT lists/:listAllId/publish': 'Publish list',
      'PUT lists/:listAllId/unpublish': 'Withdraw published list',
      'GET workspaces/:workspaceAllId/accesses': 'Get accesses of workspace',
      'POST workspaces/:workspaceAllId/accesses': 'Share workspace',
      'PUT workspaces/:workspaceAllId/accesses/:accessAllId': 'Change access to workspace',
      'DELETE workspaces/:workspaceAllId/accesses/:accessAllId': 'Remove access to workspace',
      'DELETE workspaces/:workspaceAllId/users/:userAllId': 'Remove user from workspace',
      'POST workspaces/:workspaceAllId/invites': 'Invite to workspace',
    },
  },
  activity: {
    title: 'Activity',
    covers: ['activities', 'latest-activities'],
    routes: {
      'POST users/me/lists/:listAllId/activities': 'Create list comment',
      'POST users/me/lists/:listAllId/entries/:entryAllId/activities': 'Create entry comment',
      'POST users/me/workspaces/:workspaceAllId/activities': 'Create workspace comment',
      'GET users/me/activities': 'Get activities of user',
      'GET lists/:listAllId/activities': 'Get activities of list',
      'GET lists/:listAllId/activities/:activityAllId': 'Get activity of list',
      'PUT lists/:listAllId/activities/:activityAllId': 'Edit list comment',
      'DELETE lists/:listAllId/activities/:activityAllId': 'Delete list comment',
      'GET lists/:listAllId/entries/:entryAllId/activities': 'Get activities of entry',
      'GET workspaces/:workspaceAllId/activities': 'Get activities of workspace',
      'GET workspaces/:workspaceAllId/activities/:activityAllId': 'Get activity of workspace',
      'PUT workspaces/:workspaceAllId/activities/:activityAllId': 'Edit workspace comment',
      'DELETE workspaces/:workspaceAllId/activities/:activityAllId': 'Delete workspace comment',
      'POST lists/:listAllId/activities/:activityAllId/reactions': 'React to list comment',
      'DELETE lists/:listAllId/activities/:activityAllId/reactions': 'Take back reaction to list comment',
      'POST latest-activities': 'Get latest activities',
    },
  },
  background: {
    title: 'Background',
    covers: ['backgrounds'],
    routes: {
      'GET backgrounds/:backgroundId': 'Get background',
      'GET backgrounds': 'Get backgrounds for all',
      'GET backgrounds/users/me': 'Get own backgrounds',
      'GET backgrounds/lists/:listAllId': 'Get backgrounds of list',
      'PUT backgrounds/:backgroundId': 'Update background',
      'DELETE backgrounds/:backgroundId': 'Delete background',
    },
  },
  'calendar-synchronization': {
    title: 'Calendar Synchronization',
    covers: ['connections', 'ical'],
    routes: {
      'DELETE lists/:listAllId/connections/calendar': 'Remove calendar connection',
      'POST lists/:listAllId/connections/calendar': 'Connect list with calendar',
      'POST workspaces/:workspaceAllId/connections/calendar': 'Create list from calendar',
      'GET connections/:provider/calendars': 'Get calendars of provider',
      'GET lists/:listAllId/ical/:icalHash': 'Get list as iCalendar feed',
    },
  },
  elementcategories: {
    title: 'Elementcategories',
    covers: [],
    routes: { 'GET elementcategories': 'Get element categories' },
  },
  elements: {
    title: 'Elements',
    covers: [],
    routes: {
      'GET lists/:listAllId/elements': 'Get elements in list',
      'POST lists/:listAllId/elements': 'Create elements',
      'PUT lists/:listAllId/elements/:elementAllId': 'Update element',
      'DELETE lists/:listAllId/elements/:elementAllId': 'Deprecate element',
      'PUT lists/:listAllId/elements/:elementAllId/restore': 'Restore element',
      'POST lists/:listAllId/elements/:elementAllId/copy': 'Copy element',
      'PUT lists/:listAllId/elements/sort': 'Sort elements',
      'GET lists/:listAllId/deprecated-elements': 'Get deprecated elements',
      'DELETE lists/:listAllId/deprecated-elements/:elementAllId': 'Delete element',
    },
  },
  entries: {
    title: 'Entries',
    covers: ['entries'],
    routes: {
      'GET lists/:listAllId/entries/:entryAllId': 'Get entry',
      'POST lists/:listAllId/entries': 'Create entry',
      'POST lists/:listAllId/entries-bulk': 'Create entries',
      'PUT lists/:listAllId/entries/:entryAllId': 'Update entry',
      'PUT lists/:listAllId/entries/:entryAllId/deprecate': 'Deprecate entry',
      'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': 'Restore entry',
      'DELETE lists/:listAllId/deprecated-entries/:entryAllId': 'Delete entry',
      'POST lists/:listAllId/entries/filter': 'Get entries by filter',
      'POST lists/:listAllId/entries/filter/total': 'Count entries by filter',
      'GET lists/:listAllId/entries/search': 'Search in list',
      'GET entries/search': 'Search everywhere',
      'GET lists/:listAllId/entriesViaUUIDs': 'Get entries by uuid',
      'PUT lists/:listAllId/entries-bulk/copy': 'Copy entries',
      'PUT lists/:listAllId/entries-bulk/move': 'Move entries to another list',
      'PUT lists/:listAllId/entries-bulk/deprecate': 'Deprecate entries',
      'PUT lists/:listAllId/entries-bulk/restore': 'Restore entries',
      'PUT lists/:listAllId/entries-bulk/delete': 'Delete entries',
      'PUT lists/:listAllId/entries/:entryAllId/sort': 'Move entry between others',
      'PUT lists/:listAllId/entries/sort': 'Sort entries',
      'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries': 'Create subentry',
      'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk': 'Create subentries',
      'PUT lists/:listAllId/entries/:entryAllId/checklists': 'Update checklists',
      'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction': 'Change a value in many entries',
      'POST users/me/entries': 'Get entries of all lists',
    },
  },
  files: {
    title: 'Files',
    covers: ['files'],
    routes: {
      'GET files/:fileAllId': 'Download file',
      'GET files/:fileAllId/thumbnail': 'Get small picture of file',
      'GET files/:fileAllId/convert': 'Get file in another format',
      'GET files/:fileAllId/model': 'Get details of file',
      'POST files': 'Upload file',
      'DELETE files/:fileAllId': 'Delete file',
      'POST lists/:listAllId/files': 'Upload file to list',
      'POST workspaces/:workspaceAllId/files': 'Upload file to workspace',
      'POST lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files': 'Upload file to entry',
      'DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId':
        'Remove file from entry',
      'POST users/me/files': 'Get files of all lists',
    },
  },
  lists: {
    title: 'Lists',
    covers: ['lists', 'deprecated-lists', 'multiple-lists', 'clone'],
    routes: {
      'GET lists/:listAllId': 'Get a list',
      'GET lists/:listAllId/updated-at': 'Get updated_at of resources',
      'GET lists/:listAllId/users': 'Get users for list',
      'GET users/me/lists-without-workspace-access': 'Get lists without workspace access',
      'PUT lists/:listAllId': 'Edit list properties',
      'DELETE lists/:listAllId': 'Deprecate list',
      'PUT deprecated-lists/:listAllId/restore': 'Restore list',
      'DELETE deprecated-lists/:listAllId': 'Delete list',
      'GET users/me/deprecated-lists': 'Get deprecated lists',
      'GET workspaces/:workspaceAllId/lists': 'Get lists of workspace',
      'POST workspaces/:workspaceAllId/lists': 'Create list',
      'PUT workspaces/:workspaceAllId/lists/sort': 'Sort lists of workspace',
      'PUT lists/:listAllId/move/:workspaceAllId': 'Move list to another workspace',
      'POST clone/list/:listAllId/workspace/:workspaceAllId': 'Clone list',
      'GET lists/:listAllId/export': 'Export list',
      'GET lists/:listAllId/simple-export': 'Export list as plain table',
      'GET lists/:listAllId/statistics': 'Get statistics of list',
    },
  },
  views: {
    title: 'Views and Filters',
    covers: [],
    routes: {
      'GET users/me/lists/:listAllId/views': 'Get views of list',
      'POST lists/:listAllId/views': 'Create view',
      'PUT lists/:listAllId/views/:viewAllId': 'Update view',
      'DELETE lists/:listAllId/views/:viewAllId': 'Delete view',
      'PUT lists/:listAllId/views/sort': 'Sort views',
      'GET users/me/lists/:listAllId/filters': 'Get saved filters of list',
      'POST users/me/lists/:listAllId/filters': 'Save filter',
      'GET lists/:listAllId/filters/:filterAllId': 'Get saved filter',
      'PUT lists/:listAllId/filters/:filterAllId': 'Update saved filter',
      'DELETE lists/:listAllId/filters/:filterAllId': 'Delete saved filter',
      'GET users/me/views': 'Get personal views',
      'GET workspaces/:workspaceAllId/views': 'Get views of workspace',
    },
  },
  notifications: {
    title: 'Notifications',
    covers: [],
    routes: {
      'GET users/me/new-notifications-in-minimal-format': 'Get all new notifications in minimal format',
      'GET users/me/notifications': 'Get notifications',
      'GET users/me/notifications/:notificationAllId': 'Get notification',
      'PUT users/me/notifications': 'Mark notifications as read',
      'GET users/me/reminders': 'Get reminders',
      'POST reminders/:uuid': 'Create reminder',
      'PUT reminders/:uuid': 'Update reminder',
      'DELETE reminders/:uuid': 'Delete reminder',
    },
  },
  users: {
    title: 'Users',
    covers: ['users', 'reminder', 'reminders', 'release-notes'],
    routes: {
      'GET users/me': 'Get current user',
      'PUT users/me': 'Update current user',
      'POST users/me/devices': '',
      'GET users': 'Find users',
      'GET users/:userAllId/public': 'Get public profile',
      'PUT users/me/profile': 'Update own profile',
      'PUT users/me/settings': 'Update own settings',
      'POST users/me/apikey': 'Create API key',
      'GET users/me/personal-data': 'Get all personal data',
      'GET users/me/tags-and-assignments': 'Get own tags',
      'POST users/me/tags': 'Create tag',
      'PUT users/me/tags': 'Update tags',
    },
  },
  workspaces: {
    title: 'Workspaces',
    covers: ['workspaces', 'deprecated-workspaces', 'multiple-workspaces', 'documents', 'templates'],
    routes: {
      'GET workspaces/:workspaceAllId': 'Get workspace',
      'GET workspaces/:workspaceAllId/users': 'Get users for workspace',
      'GET users/me/workspacesWithLists': 'Get all workspaces with their lists',
      'POST workspaces': 'Create workspace',
      'PUT workspaces/:workspaceAllId': 'Update workspace details',
      'DELETE workspaces/:workspaceAllId': 'Deprecate workspace',
      'PUT deprecated-workspaces/:workspaceAllId/restore': 'Restore workspace',
      'PUT workspaces/:workspaceAllId/move': 'Move workspace',
      'POST workspaces/:workspaceAllId/clone': 'Clone workspace',
      'GET workspaces/:workspaceAllId/export': 'Export workspace',
    },
  },
  organizations: {
    title: 'Organizations',
    covers: ['organizations'],
    routes: {
      'GET users/me/organizations': 'Get organizations of user',
      'GET organizations/:organizationId/details': 'Get organization',
      'PUT organizations/:organizationId': 'Update organization',
      'GET organizations/:organizationId/users': 'Get members and guests',
      'GET organizations/:organizationId/activities': 'Get log of organization',
      'GET organizations/:organizationId/automations/activities': 'Get runs of automations',
      'GET organizations/:organizationId/automations/:automationUUID': 'Get automation',
      'POST organizations/:organizationId/automations/:automationUUID': 'Create automation',
      'PUT organizations/:organizationId/automations/:automationUUID': 'Update automation',
      'DELETE organizations/:organizationId/automations/:automationUUID': 'Delete automation',
    },
  },
  webhooks: {
    title: 'Webhooks',
    description:
      'They post to an address of yours what happens in a list. What the numbers of `triggerType` mean, and what is posted, stands on the page [Tavrik Developer Portal](/docs/api/overview/developer-portal).',
    covers: ['webhooks'],
    routes: {
      'DELETE webhooks/:webhookId': 'Delete webhook',
      'POST webhooks': 'Create webhook',
      'GET webhooks/:webhookId': 'Get webhook',
      'GET lists/:listAllId/webhooks': 'Get webhooks of list',
    },
  },
  others: { title: 'More', covers: [], routes: { 'POST actions': 'Do several things at once' } },
} as const satisfies Record<string, Group>
export type GroupId = keyof typeof groups

const titled = new Map(
  Object.entries<Group>(groups).flatMap(([id, { routes }]) =>
    Object.entries(routes).map(([name, title], position) => [name, { id, title, position }] as const),
  ),
)
const covering = new Map(Object.entries<Group>(groups).flatMap(([id, { covers }]) => covers.map(first => [first, id])))

/** Where the menu has the request, and as what. */
export function placeOf(name: string): { group: GroupId; title: string; position: number } {
  const known = titled.get(name)
  const first = name.split(' ')[1]?.split('/')[0] ?? ''
  const { id = covering.get(first) ?? 'others', title = '', position = Number.POSITIVE_INFINITY } = known ?? {}
  return { group: id as GroupId, title, position }
}
