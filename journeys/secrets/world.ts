/** A server on which everything that somebody must not see holds a marker, and Jonas with one of the roles there. */

import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { User } from '#contract/users'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readAccount } from '../../server/accounts/people'
import { openContent } from '../../server/lists/testing-content'

export const secrets = [
  /** What names the list and the workspace around it. */
  'list',
  /** The name and the categories of a field other than title and due date. */
  'field',
  /** Title, checklist and comments of an entry that is assigned to Jonas, and what its other fields hold. */
  'entry',
  'entryValue',
  /** The same of an entry that is not. */
  'other',
  'otherValue',
  /** Who gets a mail when the list's form is sent in. */
  'recipient',
  /** Chat, files, views and documents of the workspace. */
  'team',
  /** What is Mara's alone: private views and filters, addresses, settings, tags, her organization's affairs. */
  'private',
  /** A list that lets nobody of the workspace in, and another workspace. */
  'foreign',
] as const
export type Secret = (typeof secrets)[number]
const mark = (secret: Secret) => `zq${secret.toLowerCase()}qz`
/** Whoever searches for this finds them all. */
export const anyMarker = 'zq'
export const findSecrets = (text: string): Secret[] => secrets.filter(secret => text.includes(mark(secret)))

const ofList = ['list', 'field', 'entry', 'entryValue', 'other', 'otherValue'] as const
export const seenBy = {
  owner: secrets,
  member: [...ofList, 'recipient', 'team'],
  publicGuest: ofList,
  ownEntries: ['list', 'field', 'entry', 'entryValue', 'recipient'],
  twoFields: ['list', 'entry', 'other', 'recipient'],
  writeOnly: ['list', 'field'],
  /** The fields that a form asks for, which this list has none of. */
  publicForm: ['list'],
  removed: [],
  /** A member of the organization, at an address from which it may not be used. */
  barred: [],
  stranger: [],
  guest: [],
} as const satisfies Record<string, readonly Secret[]>
export type SecretsRole = keyof typeof seenBy

export async function openWorld(role: SecretsRole) {
  const opened = await openContent({ isBehindProxy: true })
  const { act, ask, field, list, listId, workspaceId, runtime, addEntry, upload } = opened
  const mara = (await ask('GET auth/currentuser')) as User
  const organizationId = mara.organizationId as number
  const jonas = await opened.share('jonas')
  const asJonas = runtime.actAs({ user: readAccount(runtime.database, jonas.userId) })
  const access = { uuid: jonas.accessUuid, userUUID: jonas.uuid }

  const own = {
    AND: { TERMS: [{ elementId: field('assignments').id, filterPersons: [jonas.userId], modus: 'contains' }] },
  }
  const share = (given: object) => act('CREATE_LIST_ACCESS', { listId }, { ...access, roleId: 'listUser', ...given })
  const admit: { [Each in SecretsRole]?: () => Promise<unknown> } = {
    member: () => act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, roleId: 'workspaceUser' }),
    removed: () => act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, roleId: 'workspaceUser' }),
    async barred() {
      await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { ...access, roleId: 'workspaceUser' })
      await act(
        'CREATE_ORGANIZATION_ACCESS',
        { organizationId },
        { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' },
      )
      const ipAddressRestrictions = [{ addresses: ['127.0.0.1', '::1'] }]
      await ask(
        'PUT organizations/:organizationId/settings',
        { settings: { ipAddressRestrictions } },
        { organizationId },
      )
    },
    publicGuest: () => act('PUBLISH_LIST', { id: listId }, { roleId: 'readOnlyListUser' }),
    publicForm: () => act('PUBLISH_LIST', { id: listId }, { roleId: 'writeOnlyListUser' }),
    ownEntries: () => share({ entryRestrictions: { filter: own } }),
    twoFields: () =>
      share({ elementRestrictions: { mode: 'allowList', elementIds: [field('title').id, field('dueDate').id] } }),
    writeOnly: () => share({ roleId: 'writeOnlyListUser' }),
  }
  await admit[role]?.()
  const token =
    role === 'owner' ? opened.signInSample() : ['guest', 'publicGuest', 'publicForm'].includes(role) ? '' : jonas.token
  /** As the proxy in front of the server tells it. */
  const headers: Record<string, string> = role === 'barred' ? { 'x-forwarded-for': '203.0.113.9' } : {}
  const socket = await opened.listen(token, headers)
  // What he would have to be told of, if he had any part in it.
  await jonas.ask('POST users/me/subscriptions/lists/:listAllId', {}, list)

  await act('UPDATE_WORKSPACE', { id: workspaceId }, { name: mark('list') })
  await act('UPDATE_LIST', { id: listId }, { name: mark('list'), description: mark('list') })
  const foreignWorkspace = await act('CREATE_WORKSPACE', {}, { name: mark('foreign') })
  const foreignList = await act('CREATE_LIST', {}, { workspaceId, name: mark('foreign'), visibility: 0 })
  const foreignListId = foreignList.id
  const [foreignTitle] = await ask('GET lists/:listAllId/elements', { listAllId: foreignListId })
  const foreignEntry = await act(
    'CREATE_LIST_ENTRY',
    { listId: foreignListId, uuid: createUUID() },
    toValue(`${foreignTitle?.uuid}_text`, mark('foreign')),
  )
  const archivedList = await act('CREATE_LIST', {}, { workspaceId: foreignWorkspace.id, name: mark('foreign') })
  await act('DEPRECATE_LIST', { id: archivedList.id }, {})
  const document = await act(
    'CREATE_WORKSPACE',
    {},
    { name: mark('team'), resourceType: 'document', parentWorkspaceId: workspaceId },
  )
  const documentId = document.id as number
  await act('UPDATE_DOCUMENT', { workspaceId: documentId }, { update: toBase64(openText().addLine(mark('team'))) })

  const categories = await opened.addField('Categories', {
    predefinedCategories: [{ name: mark('field'), colorHex: '#123456' }],
  })
  await act('UPDATE_LIST_ELEMENT', { listId, uuid: field('notes').uuid }, { name: mark('field') })
  const references = await opened.addField('References', { childListUUID: foreignList.uuid })
  const formerReferences = await opened.addField('References', { childListUUID: foreignList.uuid })

  const fileOf = (secret: Secret) => new File([mark(secret)], `${mark(secret)}.txt`, { type: 'text/plain' })
  const comment = (secret: Secret, file?: StoredFile) => ({
    message: `@jonas ${mark(secret)}`,
    enrichments: file ? [{ type: 'File', fileId: file.id }] : [],
  })
  async function fill(secret: 'entry' | 'other', given: object) {
    const entry = await addEntry(mark(secret), {
      dueDate_date: '2031-03-03',
      checklists: [{ uuid: 'checklist', name: mark(secret), items: [] }],
      ...given,
    })
    const identifiers = { listId, uuid: entry.uuid }
    const values = {
      [`${field('notes').uuid}_text`]: mark(`${secret}Value`),
      [`${categories.uuid}_categories`]: categories.elementData?.predefinedCategories?.map(({ id }) => id),
      [`${references.uuid}_references`]: [foreignEntry.uuid],
      [`${formerReferences.uuid}_references`]: [foreignEntry.uuid],
    }
    await act('UPDATE_LIST_ENTRY', identifiers, values as never)
    const file = await upload(
      `lists/${listId}/entries/${entry.uuid}/elements/${field('files').uuid}/files`,
      fileOf(`${secret}Value`),
    )
    const attached = await upload(`lists/${listId}/files`, fileOf(secret))
    const said = await act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId, listEntryUuid: entry.uuid, uuid: createUUID() },
      comment(secret, attached),
    )
    const series = {
      elementId: field('dueDate').id,
      entryId: entry.id as number,
      rule: { frequency: 'daily', interval: 1, count: 3 },
    }
    const { rule } = await act('CREATE_RECURRENCE_RULE', { listId }, series)
    return { entry, file, attached, said, rule }
  }
  const other = await fill('other', {})
  const linked = {
    subtasks_references: [other.entry.uuid],
    dependencies_references: [(await addEntry(mark('other'))).uuid],
  }
  const seen = await fill('entry', { assignments_persons: [jonas.userId], ...linked })
  const archived = await addEntry(mark('other'))
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: archived.uuid }, {})
  await act('DEPRECATE_LIST_ELEMENT', { listId, uuid: formerReferences.uuid }, {})

  const form = {
    type: viewTypes.FORM,
    isPublic: true,
    settings: { captcha: 'none', confirmationEmail: [`${mark('recipient')}@example.org`] },
  }
  await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, form)

  const teamFile = await upload(`workspaces/${workspaceId}/files`, fileOf('team'))
  const teamComment = await act(
    'CREATE_WORKSPACE_COMMENT',
    { workspaceId, uuid: createUUID() },
    comment('team', teamFile),
  )
  const teamView = await act(
    'CREATE_WORKSPACE_VIEW',
    { workspaceId, uuid: createUUID() },
    { name: mark('team'), type: viewTypes.USER_CALENDAR },
  )
  const foreignFile = await upload(`lists/${foreignListId}/files`, fileOf('foreign'))
  const foreignComment = await act(
    'CREATE_LIST_COMMENT',
    { listId: foreignListId, uuid: createUUID() },
    comment('foreign', foreignFile),
  )

  const name = mark('private')
  const address = `https://example.org/${name}`
  const ownFile = await upload('files', fileOf('private'))
  const view = await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { name, type: viewTypes.TABLE })
  const userView = await act('CREATE_USER_VIEW', { uuid: createUUID() }, { name, type: viewTypes.USER_CALENDAR })
  const filter = await act('CREATE_LIST_FILTER', { listId, uuid: createUUID() }, { name })
  const tag = await act('CREATE_USER_TAG', {}, { name, colorHex: '#123456' })
  await act('ASSIGN_USER_TAG', {}, { listId, listEntryId: seen.entry.id as number, tagId: tag.id as number })
  await ask('PUT users/me/settings', { note: name } as never)
  runtime.database.prepare('UPDATE emails SET email = ? WHERE userId = ?').run(`${name}@example.org`, mara.id)
  const group = await act('CREATE_GROUP', { organizationId }, { uuid: createUUID(), name })
  const automation = await act(
    'CREATE_AUTOMATION',
    { organizationId, uuid: createUUID() },
    // It would archive what the tests add.
    { name, active: false, trigger: whenCreatedIn(listId), actions: [archive()] },
  )
  const webhook = await ask('POST webhooks', {
    listId: foreignListId,
    provider: 'other',
    triggerType: 0,
    url: `http://127.0.0.1:1/${name}`,
  })
  const client = await ask('POST oauth/clients', { clientName: name, redirectUri: address, isPublic: true })
  // His user name is made of what stands before the @.
  const invited = await ask(
    'POST lists/:listAllId/invites',
    { name: 'Noor Aziz', email: `noor@${name}.org` },
    { listAllId: foreignListId },
  )

  const reminderOf = ({ id }: ListEntry) => ({ listId, entryId: id as number, alarmDate: '2031-03-03T09:00:00Z' })
  const reminders = [await act('CREATE_REMINDER', { uuid: createUUID() }, reminderOf(other.entry))]
  if (role === 'removed') {
    reminders.push(await asJonas('CREATE_REMINDER', { uuid: createUUID() }, reminderOf(seen.entry)))
    await act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid: access.uuid })
  }

  const witness = await opened.listen()
  /** Waits until the sockets have heard all that has happened so far. */
  async function settle(until: (isDone: () => boolean) => Promise<void>): Promise<void> {
    const sign = createUUID()
    await ask('PUT workspaces/:workspaceAllId/broadcast', { sign }, { workspaceAllId: foreignWorkspace.id })
    await until(() => JSON.stringify(witness.heard).includes(sign))
    socket.say({ messagetype: 'push', modelName: sign, accessToken: token } as never)
    await until(() => JSON.stringify(socket.heard).includes(sign))
  }

  /** Mara does once more what others are told of. */
  async function stir(): Promise<void> {
    await act('UPDATE_LIST', { id: listId }, { description: `${mark('list')}.` })
    await act('UPDATE_LIST', { id: foreignListId }, { description: mark('foreign') })
    await act('UPDATE_LIST_VIEW', { listId, uuid: view.uuid }, { description: name })
    await act('UPDATE_LIST_FILTER', { listId, uuid: filter.uuid }, { description: name })
    await act('UPDATE_WORKSPACE_VIEW', { workspaceId, uuid: teamView.uuid }, { description: mark('team') })
    await act('UPDATE_DOCUMENT', { workspaceId: documentId }, { update: toBase64(openText().addLine(mark('team'))) })
    await act('CREATE_WORKSPACE_COMMENT', { workspaceId, uuid: createUUID() }, comment('team'))
    await ask('PUT workspaces/:workspaceAllId/broadcast', { text: mark('team') }, { workspaceAllId: workspaceId })
    for (const [secret, { entry }] of [['entry', seen] as const, ['other', other] as const]) {
      await act(
        'UPDATE_LIST_ENTRY',
        { listId, uuid: entry.uuid },
        toValue(`${field('notes').uuid}_text`, `${mark(`${secret}Value`)}.`),
      )
      await act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: entry.uuid, uuid: createUUID() }, comment(secret))
      await ask(
        'PUT lists/:listAllId/entries/:entryAllId/broadcast',
        { text: mark(secret) },
        { ...list, entryAllId: entry.uuid },
      )
    }
  }

  return {
    ...opened,
    token,
    headers,
    socket,
    settle,
    stir,
    mara,
    jonas,
    organizationId,
    seen,
    other,
    archived,
    categories,
    documentId,
    teamFile,
    teamComment,
    teamView,
    foreignListId,
    foreignWorkspace,
    foreignEntry,
    foreignFile,
    foreignComment,
    ownFile,
    view,
    userView,
    filter,
    tag,
    group,
    automation,
    webhook,
    client,
    invited,
    reminders,
  }
}
export type SecretsWorld = Awaited<ReturnType<typeof openWorld>>
