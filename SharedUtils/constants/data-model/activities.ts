/** What an activity reports, where it was made and by whom. A comment is an activity, too. */
import { activityFilters } from './activity-basics'
import type { ValueOf } from './value-of'

export { enrichmentTypes } from './activity-basics'

export const activityTypes = {
  /** The `created_in` of an activity. */
  CREATED_IN: {
    WORKSPACE: 0,
    LIST: 1,
    LIST_ENTRY: 2,
    LIST_ELEMENT: 3,
    ORGANIZATION: 4,
  },
  /** The `type` of an activity. All but `COMMENT` are messages of the system. */
  TYPE: {
    COMMENT: 0,
    CREATED_AT: 1,
    UPDATED_AT: 2,
    DEPRECATED_AT: 3,
    IMPORTED_AT: 4,
    COPIED_AT: 5,
    RESTORED_AT: 6,
    BULK_COUNT: 7,
    DELETED_AT: 8,
    CREATED_ORGANIZATION_USER: 9,
    CREATED_ORGANIZATION_GROUP: 10,
    ADDED_USER_TO_GROUP: 11,
    ADDED_SUBGROUP_TO_GROUP: 12,
    DEPRECATED_ORGANIZATION_USER: 13,
    DEPRECATED_ORGANIZATION_GROUP: 14,
    REMOVED_USER_FROM_GROUP: 15,
    REMOVED_SUBGROUP_FROM_GROUP: 16,
    ALL_DEPENDENCIES_ARE_DONE: 17,
    PUBLISHED_LIST: 18,
    UNPUBLISHED_LIST: 19,
    REACTION: 20,
    ADDED_USER_TO_WORKSPACE: 21,
    ADDED_GROUP_TO_WORKSPACE: 22,
    ADDED_USER_TO_LIST: 23,
    ADDED_GROUP_TO_LIST: 24,
    REMOVED_USER_FROM_WORKSPACE: 25,
    REMOVED_GROUP_FROM_WORKSPACE: 26,
    REMOVED_USER_FROM_LIST: 27,
    REMOVED_GROUP_FROM_LIST: 28,
    ADDED_CHECKLIST: 29,
    CHANGED_CHECKLIST_NAME: 30,
    REMOVED_CHECKLIST: 31,
    ADDED_CHECKLIST_ITEM: 32,
    CHANGED_CHECKLIST_ITEM_TEXT: 33,
    CHECKED_CHECKLIST_ITEM: 34,
    UNCHECKED_CHECKLIST_ITEM: 35,
    REMOVED_CHECKLIST_ITEM: 36,
    ADDED_USER_TO_ORGANIZATION: 37,
    REMOVED_USER_FROM_ORGANIZATION: 38,
    DELETED_ENTRIES: 39,
    UPDATED_MULTIPLE_CHECKLIST_ITEMS: 40,
    AUTOMATION_RUN: 41,
    CREATED_AUTOMATION: 42,
    ACTIVATED_AUTOMATION: 43,
    DEACTIVATED_AUTOMATION: 44,
    UPDATED_AUTOMATION: 45,
    DEPRECATED_AUTOMATION: 46,
    MEETING: 47,
  },
  FILTER: activityFilters,
  /** The `bulkAction` in the changed data, for fields that hold several values. */
  BULK_ACTIONS: {
    ADD: 0,
    SET: 1,
    REMOVE: 2,
    REPLACE: 3,
  },
} as const
export type ActivityCreatedIn = ValueOf<typeof activityTypes.CREATED_IN>
export type ActivityType = ValueOf<typeof activityTypes.TYPE>
export type ActivityFilter = ValueOf<typeof activityTypes.FILTER>

/** What a feed or a chat input belongs to. */
export const activityModes = {
  USER: 'USER',
  WORKSPACE: 'WORKSPACE',
  LIST: 'LIST',
  LIST_ENTRY: 'LIST_ENTRY',
  VIEW: 'VIEW',
} as const
export type ActivityMode = ValueOf<typeof activityModes>

/**
 * Who made an activity or a notification when no signed-in user did. The translation, where there is one, goes before
 * the name.
 */
export const originProviders = {
  scim: { id: 'scim', name: 'SCIM', iconClassNames: 'ti ti-updated-by' },
  saml: { id: 'saml', name: 'SAML', iconClassNames: 'ti ti-sso' },
  calendarSync: {
    id: 'calendarSync',
    name: 'Calendar Synchronization',
    translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.NAME',
    iconClassNames: 'ti ti-updated',
  },
  recurrence: { id: 'recurrence', name: 'Repeater', translateId: 'REPEATER', iconClassNames: 'ti ti-recurring' },
  /** A guest who came by the public link. */
  public: { id: 'public', name: 'Public', translateId: 'PUBLIC', iconClassNames: 'ti ti-earth-o' },
  /** A guest who came by a link with a password. */
  passwordAccess: {
    id: 'passwordAccess',
    name: 'Password Access',
    translateId: 'ACTIVITIES.PASSWORD_ACCESS',
    iconClassNames: 'ti ti-permissions-groups',
  },
  automation: {
    id: 'automation',
    name: 'Automation',
    translateId: 'AUTOMATION',
    iconClassNames: 'ti ti-automations-o',
    iconColor: '#ffc600',
    iconBackgroundColor: '#274767',
  },
  meeting: { id: 'meeting', name: 'Meeting', translateId: 'MEETING', iconClassNames: 'ti ti-video' },
} as const

/** What the others are told that a user is doing right now. */
export const broadcastTypes = {
  TYPING_COMMENT: 'TYPING_COMMENT',
  RECORDING_AUDIO: 'RECORDING_AUDIO',
} as const
export type BroadcastType = ValueOf<typeof broadcastTypes>
