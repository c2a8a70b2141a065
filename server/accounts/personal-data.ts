/**
 * All that is kept of one person. For each table that knows people it says which rows are theirs and which columns they
 * may read: no secrets, nothing that others wrote, and no names of places that they may have left.
 */

import type { Account } from '#contract/accounts'
import type { PersonalData } from '#contract/leaving'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { nextRound } from '../core/pieces'
import { limits } from '../limits/limits'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { readAccount } from './people'

/** Behind FROM stands what follows the columns; `?1` is the person. */
const rowsOf: Record<string, readonly [columns: string, from: string]> = {
  sessions: ['device, delegate, clientId, created_at, used_at', 'sessions WHERE userId = ?1'],
  phones: ['operatingSystem, appType', 'phones WHERE sessionId IN (SELECT id FROM sessions WHERE userId = ?1)'],
  newsletterReaders: ['subscribed_at', 'newsletterReaders WHERE userId = ?1'],
  inviters: ['inviterId', 'inviters WHERE userId = ?1'],
  accountOrigins: ['provider, inviterId', 'accountOrigins WHERE userId = ?1'],
  activeDays: ['day, last_at', 'activeDays WHERE userId = ?1'],
  accountClaims: ['organizationId', 'accountClaims WHERE userId = ?1'],
  provisionedUsers: ['userName, externalId, givenName, familyName', 'provisionedUsers WHERE userId = ?1'],
  organizations: ['id, uuid', 'organizations WHERE samlSetBy = ?1'],
  accesses: ['resourceType, resourceId, roleId, created_at, updated_at, deprecated_at', 'accesses WHERE userId = ?1'],
  groupUsers: ['groupId, organizationId, name', 'groupUsers JOIN groups ON groups.id = groupId WHERE userId = ?1'],
  lists: ['id, uuid, created_at', 'lists WHERE created_by = ?1'],
  workspaces: ['id, uuid, created_at', 'workspaces WHERE created_by = ?1'],
  files: ['uuid, fileName, mimetype, size, homeListId, homeWorkspaceId, created_at', 'files WHERE userId = ?1'],
  fileHolds: ['fileId, released_at', 'fileHolds WHERE released_by = ?1'],
  backgrounds: ['id, type, style, theme, fileId', 'backgrounds WHERE userId = ?1'],
  notifications: [
    'notificationType, senderId, workspaceId, listId, listEntryId, isRead, isMuted, created_at, bookmarked_at, deprecated_at',
    'notifications WHERE receiverId = ?1',
  ],
  notificationMails: ['notificationId, isUrgent, created_at', 'notificationMails WHERE userId = ?1'],
  subscriptions: ['listId, filterId, listEntryId, created_at', 'subscriptions WHERE userId = ?1'],
  unfollowedEntries: ['listEntryId, unfollowed_at', 'unfollowedEntries WHERE userId = ?1'],
  reminders: [
    'listId, entryUuid, elementId, "offset", alarmDate, date, checked_at, created_at, deprecated_at',
    'reminders WHERE userId = ?1',
  ],
  reminderTemplates: ['listId, elementId, "offset"', 'reminderTemplates WHERE userId = ?1'],
  userTags: ['name, colorHex, isPrimary, created_at, deprecated_at', 'userTags WHERE userId = ?1'],
  userTagAssignments: ['listId, listEntryId, tagIds, created_at', 'userTagAssignments WHERE userId = ?1'],
  userViews: ['name, description, type, settings, created_at, deprecated_at', 'userViews WHERE userId = ?1'],
  preferredViews: ['listId, viewId', 'preferredViews WHERE userId = ?1'],
  listViews: ['uuid, listId, type, isPublic, created_at, deprecated_at', 'listViews WHERE userId = ?1'],
  workspaceViews: ['uuid, workspaceId, type, created_at, deprecated_at', 'workspaceViews WHERE userId = ?1'],
  listFilters: ['uuid, listId, isPublic, created_at, deprecated_at', 'listFilters WHERE userId = ?1'],
  listMappings: ['listId, targetListId, updated_at', 'listMappings WHERE userId = ?1'],
  recurrenceRules: ['id, listId, created_at, deprecated_at', 'recurrenceRules WHERE created_by = ?1'],
  documentVersions: ['uuid, workspaceId, created_at, deprecated_at', 'documentVersions WHERE created_by = ?1'],
  documentWriters: ['workspaceId, written_at', 'documentWriters WHERE userId = ?1'],
  automations: ['uuid, organizationId, created_at, deprecated_at', 'automations WHERE created_by = ?1 OR stepsBy = ?1'],
  meetings: [
    'uuid, workspaceId, listId, created_at, ended_at',
    'meetings WHERE created_by = ?1 OR ?1 IN (SELECT value FROM json_each(participantIds))',
  ],
  oauthClients: [
    'uuid, name, url, privacyPolicyUrl, termsOfServiceUrl, redirectUri, isPublic, created_at',
    'oauthClients WHERE userId = ?1',
  ],
  webhooks: ['uuid, listId, provider, triggerType, created_at', 'webhooks WHERE created_by = ?1'],
  calendarSyncs: ['listId, calendarId, fromDate', 'calendarSyncs WHERE userId = ?1'],
  releaseNoteReadings: ['releaseId, milliseconds, created_at', 'releaseNoteReadings WHERE userId = ?1'],
  onboardingEvents: ['name, viewType, count, created_at', 'onboardingEvents WHERE userId = ?1'],
}

/** They know people, and tell nothing more: secrets, copies that last for days, and what the account itself shows. */
export const exportedElsewhere: readonly string[] = [
  ...['credentials', 'backupCodes', 'connectorTokens', 'calendarGrants', 'oauthCodes', 'outsideSignIns', 'writes'],
  ...['emails', 'providers', 'activities'],
  // Signs for devices and for work that is under way.
  ...['renames', 'outdatedReferences', 'deletedEntries'],
]
export const exportedTables: readonly string[] = Object.keys(rowsOf)

/** Kept as JSON. */
const asObjects = ['settings', 'tagIds', 'offset']
const readRow = (row: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [
      name,
      asObjects.includes(name) && typeof value === 'string' && /^[[{]/.test(value) ? JSON.parse(value) : value,
    ]),
  )

const stepLength = 20_000
/** Of comments it tells their words; what else changed may have become hidden from this person. */
const ofActivities = `SELECT type, workspaceId, listId, listEntryId, happened_at, deprecated_at,
    iif(type = ${activityTypes.TYPE.COMMENT}, content ->> 'message', NULL) AS comment
  FROM activities WHERE id > ?2 AND id <= ?2 + ${stepLength} AND userId = ?1`

/** There may be millions, in no order that helps: others are answered in between. */
async function readActivities(database: Database, userId: number): Promise<object[]> {
  const { last } = database.prepare('SELECT coalesce(max(id), 0) AS last FROM activities').get() as { last: number }
  const found: object[] = []
  for (let from = 0; from < last; from += stepLength) {
    found.push(...database.prepare(ofActivities).all(userId, from))
    await nextRound()
  }
  return found
}

export async function readPersonalData({
  runtime,
  database,
  user: { id },
}: AnyCall & { user: User }): Promise<PersonalData> {
  limits(runtime).count('personalData', `#${id}`)
  const records: PersonalData['records'] = { activities: await readActivities(database, id) }
  for (const [name, [columns, from]] of Object.entries(rowsOf)) {
    const rows = database.prepare(`SELECT ${columns} FROM ${from}`).all(id) as Record<string, unknown>[]
    if (rows.length) records[name] = rows.map(readRow)
  }
  return { account: readAccount(database, id) as Account, records }
}
