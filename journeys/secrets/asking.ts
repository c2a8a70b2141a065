/**
 * How every request of the server is asked in that world: its values are found by their names, each in all its
 * variants.
 */
import { askedFor, findRequest } from '#contract/define'
import { staffRequests } from '#contract/staff'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { createUUID } from '#shared/utils/random'
import type { Descriptions } from '#shared/utils/validate'
import { viewTypes } from '#shared/views/view-types'
import { areaRoutes } from '../../server/core/requests'
import { anyMarker, type SecretsWorld } from './world'

const httpFiles = import.meta.glob<object>('../../server/**/*.http.ts', { eager: true, import: 'default' })
const allRequests = [areaRoutes, ...Object.values(httpFiles)].flatMap(routes => Object.keys(routes))

const readingPosts =
  /\/(filter|sync|updated-at|category-sort-orders|export-files)(\/|$)|^POST (multiple-lists|latest-activities|users\/me\/(entries|files))/
export const isReading = (name: string): boolean =>
  name.startsWith('GET') || (name.startsWith('POST') && readingPosts.test(name))
/** What takes something away comes last, so that the others still find it. Signing out would leave nobody to ask. */
const lateTurns = [
  /deprecate|delete|owner|move/,
  /^DELETE/,
  /^DELETE (lists|workspaces)\/:\w+$/,
  /^DELETE deprecated-lists/,
]
const turnOf = (name: string) => (isReading(name) ? 0 : 2 + lateTurns.findLastIndex(pattern => pattern.test(name)))
export const requestNames = ['POST actions', ...allRequests]
  .filter(name => name !== 'POST auth/logout')
  .sort((a, b) => turnOf(a) - turnOf(b))

/** A function gives a new value each time. */
type Variants = Record<string, readonly unknown[]>

function pathValues(world: SecretsWorld): Variants {
  const { listId, foreignListId, workspaceId, seen, other, field } = world
  const entries = [seen.entry.uuid, other.entry.uuid, other.entry.id]
  const people = [world.mara.id, world.invited.id]
  const files = [seen.file, other.file, other.attached, world.teamFile, world.foreignFile, world.ownFile]
  // biome-ignore format: a table
  return {
    listAllId: [listId, foreignListId], listId: [listId], targetListAllId: [foreignListId],
    workspaceAllId: [workspaceId, world.foreignWorkspace.id], targetWorkspaceAllId: [workspaceId], workspaceId: [world.documentId],
    entryAllId: entries, parentEntryAllId: entries, checklistUuid: ['checklist'], bulkAction: ['set'],
    elementAllId: ['notes', 'files', 'subtasks'].map(role => field(role).uuid),
    dependencyElementAllId: [field('dependencies').id], dateElementAllId: [field('dueDate').id],
    activityAllId: [seen.said, other.said, world.teamComment, world.foreignComment].map(({ id }) => id),
    fileAllId: files.map(({ id }) => id),
    ruleId: [seen.rule.id, other.rule.id], occurrenceId: [other.entry.id],
    viewAllId: [world.view.uuid, world.teamView.uuid, world.userView.uuid], filterAllId: [world.filter.id],
    uuid: world.reminders.map(({ uuid }) => uuid), notificationAllId: [1, 2, 3, 4, 5],
    userAllId: people, userId: people, assignedToUserAllId: [world.jonas.userId], emailAllId: [1], accessAllId: [createUUID],
    organizationId: [world.organizationId], id: [world.group.id], subgroupId: [world.group.id], automationUUID: [world.automation.uuid],
    webhookId: [world.webhook.id], clientId: [world.client.id], backgroundId: [1], appType: ['base'], targetAppType: ['todos'],
    requestKey: ['unknown'], provider: ['google'], icalHash: ['unknown'], providerUUID: ['unknown'], meetingUuid: ['unknown'], code: ['unknown'], from: ['localhost'],
  }
}

/** Of bodies and queries. What may be left out is, unless it stands here. */
function fieldValues(world: SecretsWorld): Variants {
  const { listId, foreignListId, workspaceId, seen, other, field, mara } = world
  const listIds = [listId, foreignListId]
  const uuids = [seen.entry, other.entry, world.archived, world.foreignEntry].map(({ uuid }) => uuid)
  const comment = { listId, uuid: other.said.uuid }
  const unknown = [
    'password',
    'oldPassword',
    'newPassword',
    'newPasswordConfirmation',
    'token',
    'hash',
    'code',
    'key',
    'solution',
    'userShortId',
    'trelloToken',
    'refreshToken',
    'asanaToken',
  ]
  const texts = [
    'name',
    'fullname',
    'clientName',
    'message',
    'emoji',
    'emailOrUsername',
    'deviceToken',
    'csvString',
    'provider',
    'update',
    'snapshot',
  ]
  // biome-ignore format: a table
  return {
    ...Object.fromEntries([...unknown, ...texts].map(name => [name, ['Plain text']])),
    uuid: [createUUID], query: [anyMarker], email: ['new@example.org'], timestamp: [0], timezone: ['UTC'], colorHex: ['#123456'], limit: [100],
    listId: [listId], targetListId: [listId], listIds: [listIds], workspaceIds: [[workspaceId, world.foreignWorkspace.id]], organizationId: [world.organizationId],
    uuids: [uuids], listEntryUuids: [uuids], listEntryIds: [[other.entry.id]], entryId: [other.entry.id, seen.entry.id], listEntryId: [other.entry.id],
    elementId: [field('dueDate').id, field('notes').id], elementIdX: [field('stage').id, world.categories.id], elementAllId: [field('subtasks').id],
    since: [0], seconds: [60],
    titleElementId: [field('title').id], dateElementId: [field('dueDate').id], calendarId: ['unknown'],
    sources: [listIds.map(id => ({ listId: id, dateElementId: field('dueDate').id }))],
    dateFrom: ['2031-03-01'], dateTo: ['2031-03-09'], fromDate: ['2000-01-01'], dateFormat: ['YYYY-MM-DD'], exportFormat: ['json', 'csv', 'plain'],
    allowDeprecated: [true], includeDeprecatedEntries: [true], includeRecurrences: [true], includeParentActivities: [true], searchInArchive: [true, false],
    userId: [world.jonas.userId], userUUID: [mara.uuid], targetUserId: [mara.id], replacementUserId: [mara.id], tagId: [world.tag.id], viewId: [world.view.id],
    fileId: [other.file.shortId], files: [[]], updateParams: [{ fileName: 'Plain text' }], backgroundId: [1], deviceType: ['desktop'],
    toSortId: [listId, [1]], beforeAnchorId: [-1], toSortAllId: [world.view.id], beforeAnchorAllId: [null, other.entry.id], targetDepth: [1], orderBy: [[]], combination: [[1]],
    type: [viewTypes.TABLE, viewTypes.USER_CALENDAR], viewType: [viewTypes.USER_CALENDAR], visibility: [1], roleId: ['readOnlyListUser'], listType: ['database'],
    graphParameters: [field('stage'), world.categories].map(({ id }) => ({
      xAxisElementParams: [{ elementId: id }], yAxisElementParams: [{ elementId: 'COUNT', identifier: 'count' }],
    })),
    rule: [{ frequency: 'daily', interval: 1, count: 3 }], sequence: [1], alarmDate: ['2031-03-03T09:00:00Z'], markAsDone: [true], reminderTemplate: [{}],
    entryPrototype: [{}], elementRoles: [{}], newElementParams: [{}], mindmapData: [{}], settings: [{}], where: [{}], list: [{ name: 'Plain text' }],
    users: [[]], wunderlistData: [[]], trelloBoards: [[]], asanaProjects: [[]], folders: [[]], groups: [[]], trigger: [whenCreatedIn(listId)], triggerType: [0], url: ['http://127.0.0.1:1/'], redirectUri: ['https://example.org/'],
    event: [{ id: 1, duration: 1 }], isPublic: [false], isSubscribed: [false], scimIsEnabled: [true], appType: ['base'], operatingSystem: ['ios'],
    actions: [[archive()], [{ uuid: createUUID(), action: 'COPY_LIST_COMMENT_FROM_ACTIVITY', identifiers: { listId, uuid: createUUID() }, payload: { sourceActivityIdentifiers: comment } }]],
  }
}

// biome-ignore format: a table
const ofStaff: Variants = {
  domain: ['example.com'], showAsOrganization: [true], theme: [1], type: [0], sinceDays: [1], minActivities: [0], durationUnit: ['day'],
  ...Object.fromEntries(['date', 'activeAfter', 'startDate', 'endDate', 'periodEnd'].map(name => [name, ['2031-03-01']])),
  periodX: [1], periodY: [1], periodUnit: ['day'], originProviders: [['none']],
}

/** Where a name means something else than above, and for bodies with free keys that an empty object does not fit. */
const exceptions = (world: SecretsWorld): Record<string, { fields?: Variants; body?: () => unknown }> => ({
  ...Object.fromEntries(Object.keys(staffRequests).map(name => [name, { fields: ofStaff }])),
  'PUT users/me/notifications': { fields: { update: [{ isRead: true }] } },
  'POST lists/:listAllId/accesses': { fields: { provider: [undefined] } },
  'POST users/me/onboarding/events': { fields: { event: [{ name: 'pre-app-started' }] } },
  'POST lists/:listAllId/elements': {
    body: () => [{ uuid: createUUID(), name: 'Plain text', elementcategory: world.field('notes').elementcategory }],
  },
  'POST lists/:listAllId/entries-bulk': { body: () => [{ uuid: createUUID() }] },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries': {
    body: () => ({ uuid: createUUID() }),
  },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk': {
    body: () => [{ entry: { uuid: createUUID() } }],
  },
  'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction': {
    body: () => ({ selectAll: true, value: null }),
  },
})

export interface RequestValues {
  name: string
  /** Of path and query. */
  address: Record<string, unknown>
  body: unknown
}

const combine = (variants: Variants): Record<string, unknown>[] =>
  Object.entries(variants).reduce<Record<string, unknown>[]>(
    (all, [name, values]) => all.flatMap(others => values.map(value => ({ ...others, [name]: value }))),
    [{}],
  )
const made = (values: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, typeof value === 'function' ? value() : value]),
  )

/** Throws for a request that needs a value which has no variants here: add them above. */
export function listWays(world: SecretsWorld, name: string): RequestValues[] {
  const described = findRequest(name)
  const { fields, body } = exceptions(world)[name] ?? {}
  const choose = (known: Variants, descriptions: Descriptions = {}): Variants =>
    Object.fromEntries(
      Object.entries(descriptions).flatMap(([key, description]) => {
        const isOptional = 'default' in description || [description.type].flat().includes('absent')
        if (!known[key] && !isOptional) throw new Error(`${name}: no value is known for ${key}`)
        return known[key] ? [[key, known[key]]] : []
      }),
    )
  const inPath = Object.fromEntries([...name.matchAll(/:(\w+)/g)].map(([, key]) => [key, {}]))
  const known = { ...fieldValues(world), ...fields }
  const addresses = combine({ ...choose(known, described?.query), ...choose(pathValues(world), inPath) })
  const bodies = combine(choose(known, described?.body))
  return addresses.flatMap(address =>
    bodies.map(values => ({ name, address: made(address), body: body ? body() : made(values) })),
  )
}

/** In MessagePack, as the store does: there the bytes of a document can be searched too. */
export async function send(
  { url, token, headers, runtime }: SecretsWorld,
  { name, address: values, body }: RequestValues,
): Promise<{ status: number; text: string }> {
  const described = findRequest(name)
  const hasBody = described && ('body' in described || 'anyBody' in described)
  const { method, address } = askedFor(name, hasBody ? [body, values] : [values])
  const form = new FormData()
  form.set('file', new File(['Plain text'], 'plain.txt'))
  // A guest would soon be stopped for asking so much.
  runtime.database.exec('DELETE FROM limits')
  // Some lie beside the API.
  const response = await fetch(url + (address.startsWith('/') ? address : `/api/v1/${address}`), {
    method,
    headers: { ...headers, authorization: `Bearer ${token}`, accept: 'application/msgpack' },
    body: described?.isUpload ? form : hasBody ? JSON.stringify(body) : undefined,
    redirect: 'manual',
  })
  return {
    status: response.status,
    text: `${response.headers.get('content-disposition') ?? ''}${await response.text()}`,
  }
}
