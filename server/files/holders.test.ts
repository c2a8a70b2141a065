/** What can name a file, on each road that it can take: at each step exactly those can open the file who read what names it. */
import { expect, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import { constant, createIn, whenCreatedIn } from '#shared/automations/testing'
import { toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readAccount } from '../accounts/people'
import { openContent } from '../lists/testing-content'
import filesService from './files.service'
import { aPicture } from './testing'

/** Mara has two lists. Jonas works in the first one, Amira in the second. A guest has the address. */
async function openPlaces() {
  const opened = await openContent()
  const { ask, act, upload, share, fetchAs, workspaceId, runtime, field, signInSample } = opened
  const { database } = runtime
  const other = await act('CREATE_LIST', {}, { workspaceId, name: 'Other', resourceType: 'taskList' })
  const jonas = await share('jonas', 'listUser')
  const amira = await share('amira')
  const at = { listAllId: other.id }
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: amira.uuid, roleId: 'listUser' }, at)
  const file = await upload('files', await aPicture())
  const tokens = { mara: signInSample(), jonas: jonas.token, amira: amira.token, guest: '' }
  return {
    ...opened,
    file,
    jonas,
    amira,
    other,
    picture: `<img src="/api/v1/files/${file.shortId}">`,
    notes: `${field('notes').uuid}_text` as const,
    asJonas: runtime.actAs({ user: readAccount(database, jonas.userId) }),
    /** Who can open it, by each of its names. */
    async readers({ id, uuid, shortId } = file): Promise<string> {
      const opens = async (token: string) => {
        const answers = await Promise.all([id, uuid, shortId].map(allId => fetchAs(token, `files/${allId}`)))
        const [status, ...others] = answers.map(answer => answer.status)
        expect(others).toEqual([status, status])
        return status === 200
      }
      const all = await Promise.all(
        Object.entries(tokens).map(async ([name, token]) => ((await opens(token)) ? [name] : [])),
      )
      return all.flat().join(' ')
    },
    archiveAndDelete: async (at: { listId: number; uuid: string }) => {
      await act('DEPRECATE_LIST_ENTRY', at, {})
      await act('DELETE_LIST_ENTRY', at, {})
    },
  }
}
/** Values of several fields at once. */
const values = (given: Record<string, unknown>) => given as EntryValues
type Places = Awaited<ReturnType<typeof openPlaces>>

const inEntry: Record<string, (places: Places) => EntryValues> = {
  'a field for files': ({ field, file }) => values({ [`${field('files').uuid}_files`]: [file.id] }),
  'a text': ({ notes, picture }) => values({ [notes]: picture }),
}
test.each(Object.entries(inEntry))('an entry that names a file in %s', async (_, valuesOf) => {
  const places = await openPlaces()
  const { act, addEntry, asJonas, readers, listId, other, archiveAndDelete } = places
  const held = valuesOf(places)
  expect(await readers()).toBe('mara')
  const { uuid } = await addEntry('Plan')
  const here = { listId, uuid }
  await act('UPDATE_LIST_ENTRY', here, held)
  expect(await readers()).toBe('mara jonas')

  // Taken out, it waits for whoever did that.
  const [key] = Object.keys(held) as [string]
  const nothing = key.endsWith('_files') ? [] : ''
  await act('UPDATE_LIST_ENTRY', here, values({ [key]: nothing }))
  expect(await readers()).toBe('mara')
  await act('UPDATE_LIST_ENTRY', here, held)
  expect(await readers()).toBe('mara jonas')

  // Whoever undoes what somebody else took out brings it back for all.
  await act('UPDATE_LIST_ENTRY', here, values({ [key]: nothing }))
  await asJonas('UPDATE_LIST_ENTRY', here, { ...held, base: { undoes: 'value', values: values({ [key]: nothing }) } })
  expect(await readers()).toBe('mara jonas')

  const copying = { listEntryUuids: [uuid], targetListId: other.id }
  const [copy] = await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, { ...copying, deprecateSourceEntries: false })
  const there = { listId: other.id, uuid: copy?.uuid as string }
  expect(await readers()).toBe('mara jonas amira')
  await act('DEPRECATE_LIST_ENTRY', here, {})
  expect(await readers()).toBe('mara jonas amira')
  await act('RESTORE_LIST_ENTRY', here, {})
  await act('DEPRECATE_LIST', { id: listId }, {})
  expect(await readers()).toBe('mara amira')
  await act('RESTORE_LIST', { id: listId }, {})
  expect(await readers()).toBe('mara jonas amira')
  await archiveAndDelete(here)
  expect(await readers()).toBe('mara amira')

  // It is out of the entry by now, and goes with it all the same, also from the archive of the list where that was before.
  const moving = { targetListId: listId, deprecateSourceEntries: true }
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId: other.id }, { ...moving, listEntryUuids: [there.uuid] })
  expect(await readers()).toBe('mara jonas amira')
  const last = { listId, uuid: places.entriesOf(listId).Plan?.uuid as string }
  await act('UPDATE_LIST_ENTRY', last, values({ [key]: nothing }))
  // Whoever sees the archive there has it still.
  expect(await readers()).toBe('mara amira')
  await archiveAndDelete(last)
  expect(await readers()).toBe('')
})

test('a field that is deleted for good takes its files along, also those that were taken out before', async () => {
  const { addField, act, addEntry, readers, file, listId, upload, fetchAs, signInSample } = await openPlaces()
  const { uuid: ofField } = await addField('Files')
  const former = await upload('files', new File(['Old'], 'old.txt'))
  const { uuid } = await addEntry('Plan', { [`${ofField}_files`]: [former.id] })
  await act('UPDATE_LIST_ENTRY', { listId, uuid }, values({ [`${ofField}_files`]: [file.id] }))
  await act('DEPRECATE_LIST_ELEMENT', { listId, uuid: ofField }, {})
  expect(await readers()).toBe('mara jonas')
  await act('DELETE_LIST_ELEMENT', { listId, uuid: ofField }, {})
  expect([await readers(), (await fetchAs(signInSample(), `files/${former.id}`)).status]).toEqual(['', 404])
})

type Step = (places: Places) => Promise<unknown>
/** By what happens to the record, and who can open the file afterwards. */
const others: Record<string, [Step, string][]> = {
  'a comment of an entry': [
    [
      async ({ act, addEntry, listId, file }) => {
        const { uuid: listEntryUuid } = await addEntry('Plan')
        const enrichments = [{ type: 'File', fileId: file.id }] as never
        return act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid, uuid }, { message: 'See', enrichments })
      },
      'mara jonas',
    ],
    [({ act, listId }) => act('DEPRECATE_LIST_COMMENT', { listId, uuid }, {}), ''],
  ],
  'a message of a chat, in its words': [
    [({ act, listId, picture }) => act('CREATE_LIST_COMMENT', { listId, uuid }, { message: picture }), 'mara jonas'],
    [({ act, listId }) => act('UPDATE_LIST_COMMENT', { listId, uuid }, { message: 'Nothing' }), 'mara'],
    [({ act, listId }) => act('DEPRECATE_LIST_COMMENT', { listId, uuid }, {}), ''],
  ],
  'a message of a folder': [
    [
      ({ act, workspaceId, file }) =>
        act(
          'CREATE_WORKSPACE_COMMENT',
          { workspaceId, uuid },
          { message: 'See', enrichments: [{ type: 'File', fileId: file.id }] as never },
        ),
      'mara',
    ],
    [({ act, workspaceId }) => act('DEPRECATE_WORKSPACE_COMMENT', { workspaceId, uuid }, {}), ''],
  ],
  'a view': [
    [
      ({ act, listId, picture }) =>
        act(
          'CREATE_LIST_VIEW',
          { listId, uuid },
          { name: 'Wiki', type: viewTypes.WIKI, isPublic: true, settings: { mainTextData: { text: picture } } },
        ),
      'mara jonas',
    ],
    [({ act, listId }) => act('UPDATE_LIST_VIEW', { listId, uuid }, { isPublic: false }), 'mara'],
    [({ act, listId }) => act('UPDATE_LIST_VIEW', { listId, uuid }, { isPublic: true }), 'mara jonas'],
    [({ act, listId }) => act('UPDATE_LIST_VIEW', { listId, uuid }, { settings: {} }), 'mara'],
  ],
  'a view that is deleted': [
    [
      ({ act, listId, picture }) =>
        act(
          'CREATE_LIST_VIEW',
          { listId, uuid },
          { name: 'Start', type: viewTypes.WIDGETS, isPublic: true, settings: { text: picture } },
        ),
      'mara jonas',
    ],
    [({ act, listId }) => act('DEPRECATE_LIST_VIEW', { listId, uuid }, {}), 'mara'],
  ],
  'a field for links': [
    [
      async ({ addField, addEntry, file }) => {
        const { uuid } = await addField('Link')
        await addEntry('Plan', { [`${uuid}_link`]: `https://example.com/api/v1/files/${file.shortId}` })
      },
      'mara jonas',
    ],
  ],
  'a series': [
    [
      async ({ act, addEntry, listId, field, picture }) => {
        const { id, uuid } = await addEntry('Plants', { dueDate_date: '2131-03-03', notes_text: picture })
        const rule = { type: 'task', interval: 1, frequency: 'weekly' } as const
        await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: field('dueDate').id, entryId: id as number, rule })
        series = { listId, uuid }
      },
      'mara jonas',
    ],
    [({ act, notes }) => act('UPDATE_LIST_ENTRY', series, values({ [notes]: '' })), 'mara'],
    [({ act, notes, picture }) => act('UPDATE_LIST_ENTRY', series, values({ [notes]: picture })), 'mara jonas'],
    [({ act }) => act('DEPRECATE_LIST_ENTRY', series, {}), 'mara jonas'],
    [
      async ({ act, ask, list }) => {
        await act('DELETE_LIST_ENTRY', series, {})
        expect(await ask('GET lists/:listId/recurrence/rules', { listId: list.listAllId })).toEqual([])
      },
      '',
    ],
  ],
  'the description of a list': [
    [({ act, listId, picture }) => act('UPDATE_LIST', { id: listId }, { description: picture }), 'mara jonas'],
    [({ act, listId }) => act('UPDATE_LIST', { id: listId }, { description: null }), 'mara'],
  ],
  'a background of a list': [
    [
      async ({ ask, list, file }) => {
        const { id } = await ask('POST backgrounds/lists/:listAllId', { fileId: file.shortId }, list)
        backgroundId = id
      },
      'mara jonas',
    ],
    [({ ask }) => ask('DELETE backgrounds/:backgroundId', { backgroundId }), ''],
  ],
  'a document': [
    [
      async ({ act, workspaceId, file, amira, ask }) => {
        const { id } = await act(
          'CREATE_WORKSPACE',
          {},
          { name: 'Minutes', resourceType: 'document', parentWorkspaceId: workspaceId },
        )
        documentId = id
        const at = { workspaceAllId: id }
        const given = { uuid: createUUID(), userUUID: amira.uuid, roleId: 'readOnlyWorkspaceUser' }
        await ask('POST workspaces/:workspaceAllId/accesses', given, at)
        text = openText()
        const update = text.add({ type: 'imageBlock', attrs: { src: `/api/v1/files/${file.shortId}` } })
        await act('UPDATE_DOCUMENT', { workspaceId: id }, { update: toBase64(update) })
      },
      'mara amira',
    ],
    [
      async ({ act }) => {
        const snapshot = toBase64(text.encode())
        await act('CREATE_DOCUMENT_VERSION', { workspaceId: documentId, uuid }, { snapshot })
        const update = toBase64(text.change(() => text.text.delete(1, 1)))
        await act('UPDATE_DOCUMENT', { workspaceId: documentId }, { update })
      },
      // An earlier version has it still.
      'mara amira',
    ],
    [({ act }) => act('DEPRECATE_DOCUMENT_VERSION', { workspaceId: documentId, uuid }, {}), 'mara'],
  ],
}
const uuid = createUUID()
let backgroundId: number
let documentId: number
let series: { listId: number; uuid: string }
let text: ReturnType<typeof openText>

test.each(Object.entries(others))('%s that names a file', async (_, steps) => {
  const places = await openPlaces()
  for (const [number, [step, readers]] of steps.entries()) {
    await step(places)
    expect([number, await places.readers()]).toEqual([number, readers])
  }
})

test('the pictures of lists, folders and people are for all who see these, and that of a person goes with the account', async () => {
  const { upload, fetchAs, jonas, amira, listId, workspaceId, addEntry, signInSample } = await openPlaces()
  const uploadAs = async (token: string, path: string) => {
    const body = new FormData()
    body.set('file', await aPicture())
    return (await fetchAs(token, path, { method: 'POST', body })).json()
  }
  const { imageId: ofList } = await upload<List>(`lists/${listId}/image`, await aPicture())
  const { imageId: ofFolder } = await upload<List>(`workspaces/${workspaceId}/image`, await aPicture())
  const { imageLink } = await uploadAs(jonas.token, 'users/me/image')
  const brought = await uploadAs(jonas.token, `lists/${listId}/files`)
  await addEntry('Plan', { files_files: [brought.id] })
  const open = (token: string) =>
    Promise.all([ofList, ofFolder, imageLink, brought.id].map(async id => (await fetchAs(token, `files/${id}`)).status))
  expect([await open(jonas.token), await open(amira.token), await open('')]).toEqual([
    [200, 200, 200, 200],
    [404, 200, 200, 404],
    [404, 404, 200, 404],
  ])
  expect(await jonas.ask('DELETE users/me', { password: '' })).toBeUndefined()
  expect(await open(signInSample())).toEqual([200, 200, 404, 200])
})

test('who names a file that is hidden from them opens it by nothing that they or others do with that text', async () => {
  const places = await openPlaces()
  const { ask, act, addEntry, asJonas, jonas, list, listId, file, field, notes, picture, readers, other, amira } =
    places
  const hidden = await addEntry('Salaries', { files_files: [file.id] })
  const { uuid } = await addEntry('Lunch', { assignments_persons: [jonas.userId] })
  const filter = {
    AND: { TERMS: [{ elementId: field('assignments').id, modus: 'contains', filterPersons: [jonas.userId] }] },
  }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { roleId: 'listUser', entryRestrictions: { filter } } as never,
    {
      ...list,
      accessAllId: jonas.accessUuid,
    },
  )
  expect(await readers()).toBe('mara')

  const at = { listId, uuid }
  const title = `${field('title').uuid}_text`
  const named = {
    [title]: `/api/v1/files/${file.shortId}`,
    [notes]: picture,
    [`${field('files').uuid}_files`]: [file.id],
  }
  await asJonas('UPDATE_LIST_ENTRY', at, values(named))
  const comment = { listId, uuid: createUUID() }
  await asJonas('CREATE_LIST_ENTRY_COMMENT', { ...comment, listEntryUuid: uuid }, { message: `@jonas ${picture}` })
  expect(await readers()).toBe('mara')
  // Mara may open it, and goes on with his text; takes it away and back; copies and moves it.
  await act('UPDATE_LIST_ENTRY', at, values({ [notes]: `${picture} and more` }))
  await act('UPDATE_LIST_ENTRY', at, values({ [notes]: '' }))
  await act('UPDATE_LIST_ENTRY', at, values({ [notes]: picture }))
  expect(await readers()).toBe('mara')
  const copying = { listEntryUuids: [uuid], targetListId: other.id, deprecateSourceEntries: false }
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, copying)
  const copy = await act('CLONE_LIST', { id: other.id }, { workspaceId: other.workspaceId })
  const given = { uuid: createUUID(), userUUID: amira.uuid, roleId: 'listUser' }
  await ask('POST lists/:listAllId/accesses', given, { listAllId: copy.id })
  expect(await readers()).toBe('mara')

  await act('CONVERT_COMMENT_TO_ENTRY', { listId, uuid: createUUID() }, { activityIdentifiers: comment })
  expect(await readers()).toBe('mara')

  // What she shows him herself he can open.
  const assigned = { [`${field('assignments').uuid}_persons`]: [jonas.userId] }
  const shown = { listId, uuid: hidden.uuid }
  await act('UPDATE_LIST_ENTRY', shown, values({ ...assigned, [notes]: picture }))
  expect(await readers()).toBe('mara jonas')
  // What she then takes away he doesn't get back by writing its name there.
  const files = `${field('files').uuid}_files`
  await act('UPDATE_LIST_ENTRY', shown, values({ [files]: [], [notes]: '' }))
  await asJonas('UPDATE_LIST_ENTRY', shown, values({ [files]: [file.id], [notes]: picture }))
  expect(await readers()).toBe('mara')
  // Nor does he keep her from bringing it back.
  const nothing = values({ [notes]: '' })
  await act('UPDATE_LIST_ENTRY', shown, nothing)
  await act('UPDATE_LIST_ENTRY', shown, {
    ...values({ [notes]: picture }),
    base: { undoes: 'value', values: nothing },
  })
  expect(await readers()).toBe('mara jonas')
})

test('who copies a list, or lets a task repeat, opens no more to anybody than the original did', async () => {
  const { ask, act, upload, asJonas, jonas, fetchAs, list, listId, workspaceId, field, notes, picture, readers } =
    await openPlaces()
  const access = { ...list, accessAllId: jonas.accessUuid }
  await ask('PUT lists/:listAllId/accesses/:accessAllId', { roleId: 'listAdmin' }, access)
  const entryId = createUUID()
  await asJonas('CREATE_LIST_ENTRY', { listId, uuid: entryId }, values({ [notes]: picture }))
  const weekly = { type: 'task', interval: 1, frequency: 'weekly' } as const
  await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: field('dueDate').id, entryId, rule: weekly })
  expect(await readers()).toBe('mara')

  await asJonas('UPDATE_LIST_ELEMENT', { listId, uuid: field('notes').uuid }, { description: picture })
  const copy = await act('CLONE_LIST', { id: listId }, { workspaceId })
  const given = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' }
  await ask('POST lists/:listAllId/accesses', given, { listAllId: copy.id })
  expect(await readers()).toBe('mara')

  const laid = await upload(`lists/${listId}/files`, new File(['Plan'], 'plan.txt'))
  const filter = { AND: { TERMS: [{ elementId: field('title').id, modus: 'contains', text: 'Mine' }] } }
  const restricted = { roleId: 'listUser', entryRestrictions: { filter } } as never
  await ask('PUT lists/:listAllId/accesses/:accessAllId', restricted, access)
  await asJonas('CLONE_LIST', { id: listId }, { workspaceId: (await jonas.ask('POST workspaces', { name: 'His' })).id })
  expect((await fetchAs(jonas.token, `files/${laid.id}`)).status).toBe(404)
})

/** By what its upload says: who can open it then; once a message elsewhere leads to it; once that is deleted. */
test.each([
  ['is to stay', { purpose: 'place' }, ['mara jonas', 'mara jonas amira', 'mara jonas'], 'mara jonas'],
  ['is to be attached', { purpose: 'attachment' }, ['mara', 'mara amira', ''], ''],
  ['may be either', {}, ['mara jonas', 'mara jonas amira', 'mara jonas'], ''],
])('a file in a list that %s', async (_, purpose, readersOfLink, onceAttached) => {
  const { act, addEntry, upload, readers, listId, other, archiveAndDelete } = await openPlaces()
  const bring = () => upload(`lists/${listId}/files`, new File(['Plan'], 'plan.txt'), purpose as Record<string, string>)
  const linked = await bring()
  const seen = [await readers(linked)]
  const message = { listId: other.id, uuid: createUUID() }
  await act('CREATE_LIST_COMMENT', message, { message: `Here: /api/v1/files/${linked.shortId}` })
  seen.push(await readers(linked))
  await act('DEPRECATE_LIST_COMMENT', message, {})
  expect([...seen, await readers(linked)]).toEqual(readersOfLink)

  const attached = await bring()
  const { uuid } = await addEntry('Plan', { files_files: [attached.id] })
  expect(await readers(attached)).toBe('mara jonas')
  await archiveAndDelete({ listId, uuid })
  expect(await readers(attached)).toBe(onceAttached)
})

test('a guest who may only comment attaches a file for all who read that', async () => {
  const { ask, signIn, fetchAs, list, readers } = await openPlaces()
  const uuid = createUUID()
  const password = 'green7kettle'
  const providerData = { name: 'Guests', password, expires_at: null }
  const access = { uuid, roleId: 'commentOnlyListUser', provider: 'password', providerData }
  await ask('POST lists/:listAllId/accesses', access, list)
  const { token } = await signIn('')('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId: uuid })
  const body = new FormData()
  body.set('purpose', 'attachment')
  body.set('file', new File(['Plan'], 'plan.txt'))
  const path = `lists/${list.listAllId}/files`
  const file: StoredFile = await (await fetchAs(token, path, { method: 'POST', body })).json()
  const enrichments = [{ type: 'File', fileId: file.id }] as never
  await signIn(token)('POST users/me/lists/:listAllId/activities', { message: 'See', enrichments }, list)
  expect(await readers(file)).toBe('mara jonas')
})

test('a name that a file gets in one task is read by nobody who has it elsewhere', async () => {
  const places = await openPlaces()
  const { ask, act, addEntry, listId, other, file, field, fetchAs, amira, entriesOf, readers, archiveAndDelete } =
    places
  const { uuid } = await addEntry('Offer', { files_files: [file.id] })
  const copying = { listEntryUuids: [uuid], targetListId: other.id, deprecateSourceEntries: false }
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, copying)
  const elementUuid = field('files').uuid
  const here = { listId, uuid }
  const rename = (fileName: string, fileId = file.id) =>
    act('UPDATE_LIST_ENTRY_FILE', here, { fileId, elementUuid, updateParams: { fileName } })
  await rename('notice.png')
  const named = async (at: object) => (await ask('POST users/me/files', at)).files.map(({ fileName }) => fileName)
  expect([await named({ listIds: [listId] }), await named({ listIds: [other.id] })]).toEqual([
    ['notice.png'],
    ['plum.png'],
  ])
  const download = await fetchAs(amira.token, `files/${file.id}?dl=true`)
  expect(download.headers.get('content-disposition')).toContain('plum.png')

  // Whoever still knows it by its former record means the one that is there.
  await rename('plum.png')
  const [renamed] = (entriesOf(listId).Offer?.[`${elementUuid}_filesData`] ?? []) as StoredFile[]
  expect(renamed).toMatchObject({ fileName: 'plum.png', userDisplayName: 'Mara Lindqvist' })
  await archiveAndDelete({ listId: other.id, uuid: entriesOf(other.id).Offer?.uuid as string })
  expect([await readers(renamed), await readers()]).toEqual(['mara jonas', 'mara'])
  await act('DEPRECATE_LIST_ENTRY_FILE', here, { fileId: file.id, elementUuid })
  expect(entriesOf(listId).Offer?.[`${elementUuid}_files`]).toEqual([])
})

test('a name that a file gets in one field of a task stands for it in no other', async () => {
  const { ask, act, addField, addEntry, list, listId, file, field, entriesOf } = await openPlaces()
  const [signed, sent] = [field('files').uuid, (await addField('Files')).uuid]
  const { uuid } = await addEntry('Offer', { [`${signed}_files`]: [file.id], [`${sent}_files`]: [file.id] })
  const naming = { fileId: file.id, elementUuid: signed, updateParams: { fileName: 'signed.png' } }
  await act('UPDATE_LIST_ENTRY_FILE', { listId, uuid }, naming)
  const shown = [signed, sent].flatMap(field => entriesOf(listId).Offer?.[`${field}_filesData`] as StoredFile[])
  const listed = (await ask('POST users/me/files', { listIds: [list.listAllId] })).files
  const namesOf = (files: readonly StoredFile[]) => files.map(({ fileName }) => fileName).sort()
  expect([namesOf(shown), namesOf(listed)]).toEqual([
    ['plum.png', 'signed.png'],
    ['plum.png', 'signed.png'],
  ])
})

test('what lies in a folder stays there when a task elsewhere names it as well, until it is deleted there', async () => {
  const { ask, addEntry, upload, workspaceId, listId } = await openPlaces()
  const { id } = await upload(`workspaces/${workspaceId}/files`, new File(['Plan'], 'plan.txt'))
  await addEntry('Plan', { files_files: [id] })
  const count = async (place: object) => (await ask('POST users/me/files', place)).total
  const countBoth = () => Promise.all([count({ workspaceIds: [workspaceId] }), count({ listIds: [listId] })])
  expect(await countBoth()).toEqual([1, 1])
  await ask('DELETE files/:fileAllId', { fileAllId: id })
  expect(await countBoth()).toEqual([0, 1])
})

test('an automation that passes on what somebody has written opens no file that is hidden from them', async () => {
  const { ask, act, asJonas, jonas, list, listId, file, field, readers } = await openPlaces()
  const filter = { AND: { TERMS: [{ elementId: field('title').id, modus: 'contains', text: 'Mine' }] } }
  const access = { ...list, accessAllId: jonas.accessUuid }
  const restricted = { roleId: 'listUser', entryRestrictions: { filter } } as never
  await ask('PUT lists/:listAllId/accesses/:accessAllId', restricted, access)
  const title = {
    type: 'entry-element-value',
    entryIdentifiers: { type: 'automation-trigger-entry' },
    elementUUID: constant(field('title').uuid),
  }
  const text = { type: 'template', values: [{ type: 'format-textfield-element-value', value: title }] }
  const written = {
    elementUUID: constant(field('notes').uuid),
    value: { type: 'textfield-element-value', text, textType: constant('plain') },
  }
  const { organizationId } = await ask('GET auth/currentuser')
  const rule = { name: 'Note', trigger: whenCreatedIn(listId), actions: [createIn(listId, [written])] }
  const path = { organizationId: organizationId as number, automationUUID: createUUID() }
  await ask('POST organizations/:organizationId/automations/:automationUUID', rule as never, path)
  const words = `Mine /api/v1/files/${file.shortId}`
  await asJonas('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, values({ [`${field('title').uuid}_text`]: words }))
  const notes = `${field('notes').uuid}_text` as const
  const readNotes = async () => (await ask('POST lists/:listAllId/entries/filter', {}, list)).map(entry => entry[notes])
  await expect.poll(readNotes).toContain(words)
  expect(await readers()).toBe('mara')

  // The same by hand.
  const at = { listId, uuid: createUUID() }
  const steps = { uuid: createUUID(), name: 'Steps', items: [{ uuid: createUUID(), text: words, checked: false }] }
  await asJonas('CREATE_LIST_ENTRY', at, {
    ...values({ [`${field('title').uuid}_text`]: 'Mine' }),
    checklists: [steps],
  } as never)
  const converting = { checklistUuid: steps.uuid, listElementUuid: field('subtasks').uuid }
  await act('CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES', at, converting)
  const titles = (await ask('POST lists/:listAllId/entries/filter', {}, list)).map(entry => entry.displayString)
  expect(titles.filter(title => title === words)).toHaveLength(2)
  expect(await readers()).toBe('mara')
})

test('what nothing names is kept for thirty days', async () => {
  const { runtime, act, addEntry, file, field, listId, readers, upload, fetchAs, signInSample } = await openPlaces()
  const laid = await upload(`lists/${listId}/files`, new File(['Plan'], 'plan.txt'))
  const { uuid } = await addEntry('Plan', { files_files: [file.id] })
  const files = `${field('files').uuid}_files`
  await act('UPDATE_LIST_ENTRY', { listId, uuid }, values({ [files]: [] }))
  const atHome = await upload('files', await aPicture())
  const widget = { settings: { text: `![](/api/v1/files/${atHome.shortId})` } }
  await act('UPDATE_CURRENT_USER_SETTINGS', {}, { projectsDashboardWidgets: [widget] } as never)
  const wait = async (days: number) => {
    runtime.database
      .prepare('UPDATE fileHolds SET released_at = ? WHERE released_at IS NOT NULL')
      .run(new Date(Date.now() - days * 24 * 60 * 60_000).toISOString())
    await filesService(runtime).forget()
    return readers()
  }
  expect([await wait(29), await wait(31)]).toEqual(['mara', ''])
  expect((await fetchAs(signInSample(), `files/${laid.id}`)).status).toBe(200)
  expect(await readers(atHome)).toBe('mara')
})
