/**
 * The right that each action needs in the place that it changes. The server asks for it, and the page offers by it:
 * `can('UPDATE_LIST', { listId })`. A table of its own, so that a page need not load the rest of the contract.
 *
 * Where an action leads from one place to another, the line holds for the first one; the second needs what it takes to
 * create something there. What depends on single records (restricted fields, the author of a comment) has its own rule
 * in `SharedUtils`.
 */
import type { ActionName, IdentifiersOf } from '#contract/define'
import { findRole, type Permission } from '#shared/people/roles'

interface PlaceIds {
  listId: number
  workspaceId: number
  organizationId: number
}
export type PlaceKind = keyof PlaceIds
export type PlaceOfAction = { [Kind in PlaceKind]?: number | null | undefined }

type NeededRight = Permission | { all: readonly Permission[] } | { oneOf: readonly Permission[] }
/** One for all kinds of places, or one for each kind in which it can be done. */
type Dependencies = NeededRight | { [Kind in PlaceKind]?: Permission }

const ofMembers = 'updateOrganizationGroupMemberships'
const ofAutomations = { organizationId: 'updateOrganizationAutomations', listId: 'updateListAutomations' } as const

export const neededRights = {
  CREATE_LIST_ENTRY: 'createListEntries',
  SUBMIT_LIST_ENTRY_FORM: 'createListEntries',
  CREATE_LIST_ENTRIES_BULK: 'createListEntries',
  CREATE_SUBENTRY: 'createListEntries',
  CREATE_SUBENTRIES_BULK: 'createListEntries',
  CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: 'createListEntries',
  COPY_LIST_ENTRIES: 'createListEntries',
  UPDATE_LIST_ENTRY: 'updateListEntries',
  UPDATE_CHECKLISTS_OF_LIST_ENTRY: 'updateListEntries',
  REORDER_LIST_ENTRY: 'updateListEntries',
  UPDATE_PATH_OF_LIST_ENTRY: 'updateListEntries',
  BULK_ACTION_LIST_ENTRIES: 'updateListEntries',
  ADJUST_DATES_FOR_DEPENDENCIES: 'updateListEntries',
  SAVE_VOLATILE_LIST_SORT_ORDER: { all: ['getListEntries', 'updateListEntries'] },
  ADD_FILES_TO_LIST_ENTRY: 'updateListEntries',
  UPDATE_LIST_ENTRY_FILE: 'updateListEntries',
  DEPRECATE_LIST_ENTRY_FILE: 'updateListEntries',
  UPLOAD_FILE_FOR_LIST_ENTRY: 'createListFiles',
  DEPRECATE_LIST_ENTRY: 'deprecateListEntries',
  RESTORE_LIST_ENTRY: 'deprecateListEntries',
  DELETE_LIST_ENTRY: 'deprecateListEntries',
  DEPRECATE_LIST_ENTRIES: 'deprecateListEntries',
  RESTORE_LIST_ENTRIES: 'deprecateListEntries',
  DELETE_LIST_ENTRIES: 'deprecateListEntries',
  MOVE_LIST_ENTRIES_TO_LIST: 'getListEntries',
  CREATE_REMINDER: 'getListEntries',

  CREATE_RECURRENCE_RULE: { all: ['getListEntries', 'updateListEntries', 'createListEntries'] },
  // As for one that is an entry already.
  CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE: 'deprecateListEntries',
  CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE: 'createListEntries',
  DEPRECATE_RECURRENCE_RULE_OCCURRENCE: 'deprecateListEntries',
  DEPRECATE_RECURRENCE_RULE: 'updateListEntries',

  CREATE_LIST_ELEMENT: 'createListElements',
  COPY_LIST_ELEMENT: 'createListElements',
  MIGRATE_LIST_ELEMENT: 'createListElements',
  UPDATE_LIST_ELEMENT: 'updateListElements',
  SORT_LIST_ELEMENT: 'reorderListElements',
  DEPRECATE_LIST_ELEMENT: 'deprecateListElements',
  RESTORE_LIST_ELEMENT: 'deprecateListElements',
  DELETE_LIST_ELEMENT: 'deprecateListElements',
  UPDATE_MINDMAP: 'updateListEntries',
  SORT_CATEGORIES: 'updateCategoriesSortOrder',
  DELETE_CATEGORIES_COMBINATION: { all: ['updateCategoriesSortOrder', 'updateListEntries', 'updateListElements'] },

  CREATE_LIST_VIEW: 'createListViews',
  COPY_LIST_VIEW: 'createListViews',
  UPDATE_LIST_VIEW: 'updateListViews',
  REORDER_LIST_VIEW: 'reorderListViews',
  DEPRECATE_LIST_VIEW: 'deprecateListViews',
  MIGRATE_MINDMAP_VIEW: 'updateListEntries',
  CREATE_LIST_FILTER: 'createListFilters',
  UPDATE_LIST_FILTER: 'updateListFilters',
  DEPRECATE_LIST_FILTER: 'deprecateListFilters',
  CREATE_WORKSPACE_VIEW: 'createWorkspaceViews',
  UPDATE_WORKSPACE_VIEW: 'updateWorkspaceViews',
  REORDER_WORKSPACE_VIEW: 'reorderWorkspaceViews',
  DEPRECATE_WORKSPACE_VIEW: 'deprecateWorkspaceViews',

  CREATE_LIST: 'createListsInWorkspace',
  CLONE_LIST: 'getListEntries',
  UPDATE_LIST: 'updateList',
  UPDATE_LIST_BACKGROUND: 'updateList',
  MIGRATE_LIST_TYPE: 'updateList',
  TRANSFER_LIST_APP_OWNERSHIP: 'updateList',
  UPLOAD_LIST_IMAGE: 'updateList',
  UPLOAD_LIST_COVER_IMAGE: 'updateList',
  DELETE_LIST_IMAGE: 'updateList',
  DELETE_LIST_COVER_IMAGE: 'updateList',
  UPDATE_LIST_VISIBILITY: 'updateListVisibility',
  MOVE_LIST_TO_WORKSPACE: 'moveListToAnotherWorkspace',
  DEPRECATE_LIST: 'deprecateList',
  RESTORE_LIST: 'deprecateList',
  DELETE_LIST: 'deleteList',
  TRANSFER_LIST_OWNERSHIP: 'transferOwnershipOfList',
  PUBLISH_LIST: 'publishList',
  UNPUBLISH_LIST: 'unpublishList',
  UPLOAD_LIST_FILE: { oneOf: ['createListFiles', 'createListActivities'] },
  UPLOAD_LIST_FILE_FOR_ELEMENT: 'createListFiles',

  CREATE_WORKSPACE: { workspaceId: 'createWorkspaceInWorkspace', organizationId: 'createWorkspaceInOrganization' },
  CLONE_WORKSPACE: 'getWorkspace',
  UPDATE_WORKSPACE: 'updateWorkspace',
  TRANSFER_WORKSPACE_APP_OWNERSHIP: 'updateWorkspace',
  UPLOAD_WORKSPACE_IMAGE: 'updateWorkspace',
  UPLOAD_WORKSPACE_COVER_IMAGE: 'updateWorkspace',
  DELETE_WORKSPACE_IMAGE: 'updateWorkspace',
  DELETE_WORKSPACE_COVER_IMAGE: 'updateWorkspace',
  UPDATE_WORKSPACE_VISIBILITY: 'updateWorkspaceVisibility',
  REORDER_LISTS_OF_WORKSPACE: 'reorderListsInWorkspace',
  REORDER_WORKSPACES_OF_WORKSPACE: 'reorderListsInWorkspace',
  MOVE_WORKSPACE_TO_WORKSPACE: 'moveWorkspaceToAnotherWorkspace',
  DEPRECATE_WORKSPACE: 'deprecateWorkspace',
  RESTORE_WORKSPACE: 'deprecateWorkspace',
  TRANSFER_WORKSPACE_OWNERSHIP: 'transferOwnershipOfWorkspace',
  /** The administrators of the other organization could take it over. */
  TRANSFER_WORKSPACE_TO_ORGANIZATION: 'transferOwnershipOfWorkspace',
  UPLOAD_WORKSPACE_FILE: { oneOf: ['updateDocuments', 'createWorkspaceActivities'] },
  DELETE_WORKSPACE_FILE: 'getWorkspace',
  UPDATE_DOCUMENT: 'updateDocuments',
  CREATE_DOCUMENT_VERSION: 'updateDocuments',
  UPDATE_DOCUMENT_VERSION: 'updateDocuments',
  DEPRECATE_DOCUMENT_VERSION: 'updateDocuments',

  CREATE_LIST_ACCESS: 'createListAccesses',
  UPDATE_LIST_ACCESS: 'assignRolesInList',
  DELETE_LIST_ACCESS: 'deprecateListAccesses',
  REPLACE_LIST_USER: 'deprecateListAccesses',
  CREATE_WORKSPACE_ACCESS: 'createWorkspaceAccesses',
  UPDATE_WORKSPACE_ACCESS: 'assignRolesInWorkspace',
  DELETE_WORKSPACE_ACCESS: 'deprecateWorkspaceAccesses',
  CREATE_ORGANIZATION_ACCESS: 'createOrganizationAccesses',
  UPDATE_ORGANIZATION_ACCESS: 'updateOrganizationAccesses',
  DELETE_ORGANIZATION_ACCESS: 'deprecateOrganizationAccesses',

  CREATE_LIST_COMMENT: 'createListActivities',
  CREATE_LIST_ENTRY_COMMENT: 'createListActivities',
  COPY_LIST_COMMENT_FROM_ACTIVITY: 'createListActivities',
  COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY: 'createListActivities',
  ADD_LIST_COMMENT_REACTION: 'createListActivities',
  DEPRECATE_LIST_COMMENT_REACTION: 'createListActivities',
  UPDATE_LIST_COMMENT: 'updateListActivities',
  DEPRECATE_LIST_COMMENT: 'deprecateListActivities',
  CONVERT_COMMENT_TO_ENTRY: 'createListEntries',
  CREATE_WORKSPACE_COMMENT: 'createWorkspaceActivities',
  COPY_WORKSPACE_COMMENT_FROM_ACTIVITY: 'createWorkspaceActivities',
  ADD_WORKSPACE_COMMENT_REACTION: 'createWorkspaceActivities',
  DEPRECATE_WORKSPACE_COMMENT_REACTION: 'createWorkspaceActivities',
  UPDATE_WORKSPACE_COMMENT: 'updateWorkspaceActivities',
  DEPRECATE_WORKSPACE_COMMENT: 'deprecateWorkspaceActivities',

  UPDATE_ORGANIZATION: 'updateOrganization',
  UPLOAD_ORGANIZATION_IMAGE: 'updateOrganization',
  UPLOAD_ORGANIZATION_COVER_IMAGE: 'updateOrganization',
  DELETE_ORGANIZATION_IMAGE: 'updateOrganization',
  DELETE_ORGANIZATION_COVER_IMAGE: 'updateOrganization',
  UPDATE_USER_IN_ORGANIZATION: 'updateOrganizationUsers',
  CREATE_GROUP: 'createOrganizationGroups',
  UPDATE_GROUP: 'updateOrganizationGroups',
  DELETE_GROUP: 'deleteOrganizationGroups',
  ADD_GROUP_USER: ofMembers,
  REMOVE_GROUP_USER: ofMembers,
  ADD_GROUP_SUBGROUP: ofMembers,
  REMOVE_GROUP_SUBGROUP: ofMembers,
  CREATE_AUTOMATION: ofAutomations,
  UPDATE_AUTOMATION: ofAutomations,
  DEPRECATE_AUTOMATION: ofAutomations,
  RESET_AUTOMATION_ERRORS: ofAutomations,
} as const satisfies { [Name in ActionName]?: Dependencies } & { [Name in ActionInPlace]: Dependencies }

type NamesPlace = { [Kind in PlaceKind]: Record<Kind, number> }[PlaceKind]
/** A new action in a list, workspace or organization doesn't compile without its line. */
type ActionInPlace = {
  [Name in ActionName]: IdentifiersOf<Name> extends NamesPlace ? Name : never
}[ActionName]
export type GuardedAction = keyof typeof neededRights

/** They change every entry of a list, so whoever does not see all of them has no say in it. */
const actionsOnAllEntries: ReadonlySet<GuardedAction> = new Set(['SAVE_VOLATILE_LIST_SORT_ORDER'])

const placeKinds: readonly PlaceKind[] = ['listId', 'workspaceId', 'organizationId']

/** Whether somebody with this role in the place may carry out the action there. Some see only a part of its entries. */
export function permitsAction(
  roleId: string | null | undefined,
  action: GuardedAction,
  place: PlaceOfAction,
  seesSomeOnly = false,
): boolean {
  if (seesSomeOnly && actionsOnAllEntries.has(action)) return false
  const held: readonly Permission[] = findRole(roleId)?.permissions ?? []
  const isHeld = (permission: Permission) => held.includes(permission)
  const needed: Dependencies = neededRights[action]
  if (typeof needed === 'string') return isHeld(needed)
  if ('all' in needed) return needed.all.every(isHeld)
  if ('oneOf' in needed) return needed.oneOf.some(isHeld)
  const kind = placeKinds.find(each => place[each] != null)
  const permission = kind && (needed as { [Kind in PlaceKind]?: Permission })[kind]
  return permission !== undefined && isHeld(permission)
}
