/**
 * Who may do what. An access gives a user or a group one role on a list, workspace, organization or OAuth client;
 * whether something is allowed there is whether that role holds the permission for it.
 * Stored accesses name roles by these ids.
 */

export const roleScopes = {
  list: 'list',
  workspace: 'workspace',
  organization: 'organization',
  oauthClient: 'oauthClient',
} as const
export type RoleScope = keyof typeof roleScopes

// biome-ignore format: names in rows
const listPermissions = [
  'getList', 'updateList', 'updateListVisibility', 'deprecateList', 'deleteList', 'getListAccesses', 'createListAccesses', 'deprecateListAccesses',
  'getListActivities', 'createListActivities', 'updateListActivities', 'deprecateListActivities', 'getListEntries', 'createListEntries',
  'updateListEntries', 'deprecateListEntries', 'getListElements', 'getDeprecatedListElements', 'createListElements', 'updateListElements',
  'reorderListElements', 'deprecateListElements', 'getListFilters', 'createListFilters', 'updateListFilters', 'deprecateListFilters', 'getListFiles',
  'createListFiles', 'updateListFiles', 'deprecateListFiles', 'updateCategoriesSortOrder', 'getListViews', 'createListViews', 'updateListViews',
  'reorderListViews', 'deprecateListViews', 'transferOwnershipOfList', 'moveListToAnotherWorkspace', 'assignRolesInList', 'getWebhooksForList',
  'createWebhooksForList', 'publishList', 'unpublishList', 'getListAutomations', 'getListAutomationActivities', 'updateListAutomations',
] as const
// biome-ignore format: names in rows
const workspacePermissions = [
  'getWorkspace', 'getWorkspaceViews', 'createWorkspaceViews', 'updateWorkspaceViews', 'reorderWorkspaceViews', 'deprecateWorkspaceViews',
  'createListsInWorkspace', 'reorderListsInWorkspace', 'updateWorkspace', 'deprecateWorkspace', 'updateDocuments', 'getWorkspaceAccesses',
  'getListUsersOfWorkspace', 'createWorkspaceAccesses', 'deprecateWorkspaceAccesses', 'getWorkspaceActivities', 'createWorkspaceActivities',
  'updateWorkspaceActivities', 'deprecateWorkspaceActivities', 'transferOwnershipOfWorkspace', 'assignRolesInWorkspace', 'createWebhookForWorkspace',
  'updateWorkspaceVisibility', 'moveWorkspaceToAnotherWorkspace', 'createWorkspaceInWorkspace',
] as const
// biome-ignore format: names in rows
const organizationPermissions = [
  'getOrganizationAccesses', 'createOrganizationAccesses', 'updateOrganizationAccesses', 'deprecateOrganizationAccesses', 'getOrganizationUsers',
  'createOrganizationUsers', 'deleteOrganizationUsers', 'updateOrganizationUsers', 'getOrganizationGroups', 'createOrganizationGroups',
  'updateOrganizationGroups', 'deleteOrganizationGroups', 'updateOrganizationGroupMemberships', 'updateOrganization', 'getOrganizationDetails',
  'acquireOrganizationUsers', 'getOrganizationActivities', 'createChatInOrganization', 'createWorkspaceInOrganization',
  'removeUsersFromWorkspacesAndListsOfOrganization', 'createUserViewInOrganization', 'installAppsForOrganizationUsers',
  'uninstallAppsForOrganizationUsers', 'deprecateOrganizationResource', 'createOrganizationResourceAccess', 'deprecateOrganizationResourceAccess',
  'transferOwnershipOfOrganizationResource', 'getOrganizationAutomations', 'getOrganizationAutomationActivities', 'updateOrganizationAutomations',
  'transferWorkspaceToOrganization',
] as const
const permissionNames = [...listPermissions, ...workspacePermissions, ...organizationPermissions] as const
export type Permission = (typeof permissionNames)[number]
type Permissions = readonly Permission[]

/** Every permission by its name, which is also its value. */
export const permissions = Object.fromEntries(permissionNames.map(name => [name, name])) as {
  readonly [Name in Permission]: Name
}

// biome-ignore format: names in rows
const readOnlyListUser: Permissions = [
  'getList', 'getListAccesses', 'getListEntries', 'getListElements', 'getListViews', 'getListActivities', 'getListFilters', 'getListFiles',
]
const commentOnlyListUser: Permissions = [
  ...readOnlyListUser,
  'createListActivities',
  'updateListActivities',
  'deprecateListActivities',
]
// biome-ignore format: names in rows
const listContributor: Permissions = [
  ...commentOnlyListUser, 'getWebhooksForList', 'createListEntries', 'updateListEntries', 'updateCategoriesSortOrder', 'createListViews',
  'updateListViews', 'reorderListViews', 'deprecateListViews', 'createListFilters', 'updateListFilters', 'deprecateListFilters', 'createListFiles',
  'updateListFiles', 'deprecateListFiles',
]
const listUser: Permissions = [...listContributor, 'deprecateListEntries']
// biome-ignore format: names in rows
const listAdmin: Permissions = [
  ...listUser, 'updateList', 'assignRolesInList', 'publishList', 'unpublishList', 'createListAccesses', 'deprecateListAccesses',
  'getDeprecatedListElements', 'createListElements', 'updateListElements', 'reorderListElements', 'deprecateListElements', 'createWebhooksForList',
  'getListAutomations', 'getListAutomationActivities', 'updateListAutomations',
]
// biome-ignore format: names in rows
const listOwner: Permissions = [
  ...listAdmin, 'deprecateList', 'updateListVisibility', 'transferOwnershipOfList', 'moveListToAnotherWorkspace', 'deleteList',
]
const writeOnlyListUser: Permissions = [
  'getList',
  'getListViews',
  'getListElements',
  'createListEntries',
  'createListFiles',
  'updateListEntries',
]
const readOnlyWorkspacePermissions: Permissions = [
  'getWorkspace',
  'getWorkspaceAccesses',
  'getWorkspaceActivities',
  'getWorkspaceViews',
]
// biome-ignore format: names in rows
const commentOnlyWorkspacePermissions: Permissions = [
  ...readOnlyWorkspacePermissions, 'createWorkspaceActivities', 'updateWorkspaceActivities', 'deprecateWorkspaceActivities',
]
const additionalPermissionsForWorkspaceUsers: Permissions = [
  ...commentOnlyWorkspacePermissions,
  'createWebhookForWorkspace',
]
const readOnlyWorkspaceUser: Permissions = [...readOnlyListUser, ...readOnlyWorkspacePermissions]
const commentOnlyWorkspaceUser: Permissions = [...commentOnlyListUser, ...commentOnlyWorkspacePermissions]
const workspaceContributor: Permissions = [...listContributor, ...additionalPermissionsForWorkspaceUsers]
const workspaceUser: Permissions = [...listUser, ...additionalPermissionsForWorkspaceUsers]
// biome-ignore format: names in rows
const workspaceAdmin: Permissions = [
  ...listAdmin, ...additionalPermissionsForWorkspaceUsers, 'createListsInWorkspace', 'reorderListsInWorkspace', 'updateWorkspace',
  'createWorkspaceAccesses', 'deprecateWorkspaceAccesses', 'assignRolesInWorkspace', 'transferWorkspaceToOrganization', 'createWorkspaceInWorkspace',
  'updateWorkspaceVisibility', 'moveWorkspaceToAnotherWorkspace', 'createWorkspaceViews', 'updateWorkspaceViews', 'reorderWorkspaceViews',
  'deprecateWorkspaceViews', 'updateDocuments',
]
const workspaceOwner: Permissions = [...workspaceAdmin, 'deprecateWorkspace', 'transferOwnershipOfWorkspace']
const readOnlyOrganizationUser: Permissions = ['getOrganizationAccesses']
const organizationEditor: Permissions = [...readOnlyOrganizationUser, 'createChatInOrganization']
// biome-ignore format: names in rows
const organizationUser: Permissions = [
  ...organizationEditor, 'createWorkspaceInOrganization', 'createUserViewInOrganization', 'transferWorkspaceToOrganization',
]
// biome-ignore format: names in rows
const organizationAdmin: Permissions = [
  ...organizationUser, 'getOrganizationAutomations', 'getOrganizationAutomationActivities', 'updateOrganizationAutomations',
  'createOrganizationAccesses', 'updateOrganizationAccesses', 'deprecateOrganizationAccesses', 'getOrganizationUsers', 'createOrganizationUsers',
  'updateOrganizationUsers', 'deleteOrganizationUsers', 'getOrganizationGroups', 'createOrganizationGroups', 'updateOrganizationGroups',
  'updateOrganizationGroupMemberships', 'deleteOrganizationGroups', 'getOrganizationActivities', 'updateOrganization', 'getOrganizationDetails',
  'acquireOrganizationUsers', 'removeUsersFromWorkspacesAndListsOfOrganization', 'deprecateOrganizationResource', 'createOrganizationResourceAccess',
  'deprecateOrganizationResourceAccess', 'transferOwnershipOfOrganizationResource', 'installAppsForOrganizationUsers',
  'uninstallAppsForOrganizationUsers',
]

const role = <const Id extends string, Scope extends RoleScope, const Key extends string>(
  id: Id,
  scope: Scope,
  key: Key,
  permissions: Permissions,
  sortOrder: number,
) =>
  ({
    id,
    scope,
    translateId: `ROLES.${key}`,
    descriptionTranslateId: `ROLE_DESCRIPTIONS.${key}`,
    permissions,
    sortOrder,
  }) as const

/** In the order in which people choose from them. */
export const roles = {
  listOwner: role('listOwner', 'list', 'LIST_OWNER', listOwner, 1),
  listAdmin: role('listAdmin', 'list', 'LIST_ADMIN', listAdmin, 2),
  listUser: role('listUser', 'list', 'LIST_USER', listUser, 3),
  listContributor: role('listContributor', 'list', 'LIST_CONTRIBUTOR', listContributor, 4),
  commentOnlyListUser: role('commentOnlyListUser', 'list', 'COMMENT_ONLY_LIST_USER', commentOnlyListUser, 5),
  writeOnlyListUser: role('writeOnlyListUser', 'list', 'WRITE_ONLY_LIST_USER', writeOnlyListUser, 6),
  readOnlyListUser: role('readOnlyListUser', 'list', 'READ_ONLY_LIST_USER', readOnlyListUser, 7),
  workspaceOwner: role('workspaceOwner', 'workspace', 'WORKSPACE_OWNER', workspaceOwner, 8),
  workspaceAdmin: role('workspaceAdmin', 'workspace', 'WORKSPACE_ADMIN', workspaceAdmin, 9),
  workspaceUser: role('workspaceUser', 'workspace', 'WORKSPACE_USER', workspaceUser, 10),
  workspaceContributor: role('workspaceContributor', 'workspace', 'WORKSPACE_CONTRIBUTOR', workspaceContributor, 11),
  commentOnlyWorkspaceUser: role(
    'commentOnlyWorkspaceUser',
    'workspace',
    'COMMENT_ONLY_WORKSPACE_USER',
    commentOnlyWorkspaceUser,
    12,
  ),
  readOnlyWorkspaceUser: role(
    'readOnlyWorkspaceUser',
    'workspace',
    'READ_ONLY_WORKSPACE_USER',
    readOnlyWorkspaceUser,
    13,
  ),
  organizationOwner: role('organizationOwner', 'organization', 'ORGANIZATION_OWNER', organizationAdmin, 14),
  organizationAdmin: role('organizationAdmin', 'organization', 'ORGANIZATION_ADMIN', organizationAdmin, 15),
  organizationUser: role('organizationUser', 'organization', 'ORGANIZATION_USER', organizationUser, 16),
  organizationEditor: role('organizationEditor', 'organization', 'ORGANIZATION_EDITOR', organizationEditor, 17),
  readOnlyOrganizationUser: role(
    'readOnlyOrganizationUser',
    'organization',
    'READ_ONLY_ORGANIZATION_USER',
    readOnlyOrganizationUser,
    18,
  ),
  oauthClientOwner: role('oauthClientOwner', 'oauthClient', 'OAUTH_CLIENT_OWNER', [], 19),
}
export type RoleId = keyof typeof roles
export type Role = (typeof roles)[RoleId]

/** The role of an access. An id that no role has gives none, and allows nothing. */
export const findRole = (roleId: string | null | undefined): Role | undefined =>
  roleId && Object.hasOwn(roles, roleId) ? roles[roleId as RoleId] : undefined

export const getRolesOf = (scope: RoleScope): Role[] => Object.values(roles).filter(role => role.scope === scope)

/** Whether the role holds all of the permissions, or with "or" at least one of them. */
export function hasPermissions(
  roleId: string | null | undefined,
  wanted: Permissions,
  operator: 'and' | 'or' = 'and',
): boolean {
  const held = findRole(roleId)?.permissions
  if (!held) return false
  const isHeld = (permission: Permission) => held.includes(permission)
  return operator === 'or' ? wanted.some(isHeld) : wanted.every(isHeld)
}
