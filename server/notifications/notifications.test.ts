import { describe, expect, test } from 'vitest'
import type { Account } from '#contract/accounts'
import type { Notification } from '#contract/notifications'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import type { NotificationType } from '#shared/constants/data-model/notifications'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readAccount } from '../accounts/people'
import { openTalk } from '../activities/testing'
import { openInbox } from './inbox'
import { writeNotificationLetter } from './letter'
import { findNotifications } from './records'

/** Jonas is a member of the list, and has put the word of that away. */
async function openWithJonas(restrictions: (talk: Awaited<ReturnType<typeof openTalk>>) => object = () => ({})) {
  const talk = await openTalk()
  const { act, listId, list, field, runtime, people } = talk
  const jonas = await talk.share('jonas', 'listUser', restrictions(talk))
  const shared = await jonas.ask('PUT users/me/notifications', { where: {}, update: { isDeprecated: true } })
  const entry = await talk.addEntry('Milk')
  const one = { listId, uuid: entry.uuid }
  return {
    ...talk,
    jonas,
    shared,
    entry,
    one,
    asJonas: runtime.actAs(people.findCaller(jonas.token) ?? {}),
    assigned: toValue(`${field('assignments').uuid}_persons`, [jonas.userId]),
    unassigned: toValue(`${field('assignments').uuid}_persons`, []),
    say: (message: string) =>
      act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: entry.uuid, uuid: createUUID() }, { message }),
    followList: () => jonas.ask('POST users/me/subscriptions/lists/:listAllId', {}, list),
    inbox: async () => (await jonas.ask('GET users/me/notifications', { direction: 'asc', limit: 50 })).notifications,
  }
}
type OpenedInbox = Awaited<ReturnType<typeof openWithJonas>>

describe('what Jonas is told', () => {
  test.each<[string, (opened: OpenedInbox) => Promise<unknown>, object[]]>([
    ['nothing of what he does not follow', ({ say }) => say('Hello, write to me@jonas.org'), []],
    [
      'a mention, once, although he follows too',
      async ({ say, followList }) => followList().then(() => say('Look, @Jonas and @all')),
      [
        {
          notificationType: 'mention',
          activityMessage: 'Look, @Jonas and @all',
          senderDisplayname: 'Mara Lindqvist',
          listEntryDisplayString: 'Milk',
        },
      ],
    ],
    [
      'a mention by his first name, which is not his user name',
      async ({ say, asJonas }) => {
        await asJonas('UPDATE_CURRENT_USER', {}, { fullname: 'Jon Weber' })
        await say('Can you crop it, @Jon?')
      },
      [{ notificationType: 'mention', activityMessage: 'Can you crop it, @Jon?' }],
    ],
    [
      'a folder that is shared with him, and not its list, in which he may only read for a while, and which he takes over',
      async ({ ask, act, workspaceId, jonas }) => {
        const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' }
        await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, access)
        const list = await ask(
          'POST workspaces/:workspaceAllId/lists',
          { name: 'Tea' },
          { workspaceAllId: workspaceId },
        )
        const reader = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'readOnlyListUser' } as const
        await act('CREATE_LIST_ACCESS', { listId: list.id }, reader)
        await act('TRANSFER_LIST_OWNERSHIP', { id: list.id }, { userId: jonas.userId })
      },
      [{ notificationType: 'workspaceShare' }],
    ],
    [
      'an answer to what he said, also where he does not follow',
      async ({ asJonas, act, listId, entry }) => {
        const place = { listId, listEntryUuid: entry.uuid }
        const parentUUID = createUUID()
        await asJonas('CREATE_LIST_ENTRY_COMMENT', { ...place, uuid: parentUUID }, { message: 'Which milk?' })
        await act('CREATE_LIST_ENTRY_COMMENT', { ...place, uuid: createUUID() }, { message: 'Oat', parentUUID })
      },
      [{ notificationType: 'subscription', activityMessage: 'Oat' }],
    ],
    [
      'what is said in an entry that he made, or after him, as many write their answers',
      async ({ asJonas, say, act, runtime, listId, entry }) => {
        const own = createUUID()
        await asJonas('CREATE_LIST_ENTRY', { listId, uuid: own }, {})
        await act('PUBLISH_LIST', { id: listId }, { roleId: 'commentOnlyListUser' })
        for (const [by, message] of [[runtime.actAs({}), 'When?'] as const, [act, 'Why?'] as const])
          await by('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: own, uuid: createUUID() }, { message })
        const place = { listId, listEntryUuid: entry.uuid }
        await asJonas('CREATE_LIST_ENTRY_COMMENT', { ...place, uuid: createUUID() }, { message: 'Which milk?' })
        const { uuid: parentUUID } = await say('Oat')
        await act('CREATE_LIST_ENTRY_COMMENT', { ...place, uuid: createUUID() }, { message: 'Two litres', parentUUID })
      },
      ['When?', 'Why?', 'Oat', 'Two litres'].map(activityMessage => ({
        notificationType: 'subscription',
        activityMessage,
      })),
    ],
    [
      'the first word about what came by the link of a list that he has made',
      async ({ act, runtime, listId, jonas, field }) => {
        const form = { type: viewTypes.FORM, isPublic: true, settings: { captcha: 'none' } } as const
        await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, form)
        await act('PUBLISH_LIST', { id: listId }, { roleId: 'writeOnlyListUser' })
        const answer = createUUID()
        await runtime.actAs({})(
          'CREATE_LIST_ENTRY',
          { listId, uuid: answer },
          toValue(`${field('title').uuid}_text`, 'Lunch'),
        )
        runtime.database.prepare('UPDATE lists SET created_by = ? WHERE id = ?').run(jonas.userId, listId)
        const place = { listId, listEntryUuid: answer, uuid: createUUID() }
        await act('CREATE_LIST_ENTRY_COMMENT', place, { message: 'She needs a lunch box' })
      },
      [{ notificationType: 'subscription', activityMessage: 'She needs a lunch box' }],
    ],
    [
      'nothing more of an entry that he has stopped following, wherever it goes, until he speaks there again',
      async ({ ask, asJonas, jonas, act, say, list, one, listId, entry, assigned, workspaceId, runtime }) => {
        const given = { name: 'Later', resourceType: 'taskList' } as const
        const { id } = await ask('POST workspaces/:workspaceAllId/lists', given, { workspaceAllId: workspaceId })
        await act('CREATE_LIST_ACCESS', { listId: id }, { uuid: createUUID(), userUUID: jonas.uuid })
        await act('UPDATE_LIST_ENTRY', one, assigned)
        const speak = (message: string, place: { listId: number; listEntryUuid: string }, as = asJonas) =>
          as('CREATE_LIST_ENTRY_COMMENT', { ...place, uuid: createUUID() }, { message })
        await speak('Which milk?', { listId, listEntryUuid: entry.uuid })
        const followed = { ...list, entryAllId: entry.uuid }
        const unfollow = () => jonas.ask('DELETE users/me/subscriptions/lists/:listAllId/entries/:entryAllId', followed)
        // Pressed by mistake, and at once again.
        await unfollow()
        await say('Any')
        await jonas.ask('POST users/me/subscriptions/lists/:listAllId/entries/:entryAllId', {}, followed)
        runtime.database.exec("UPDATE subscriptions SET created_at = '2026-01-05T08:00:00.000Z'")
        await unfollow()
        await say('Oat')
        const move = { listEntryUuids: [entry.uuid], targetListId: id, deprecateSourceEntries: true }
        await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, move)
        const [moved] = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: id })
        const there = { listId: id, listEntryUuid: moved?.uuid as string }
        await speak('Two litres', there, act)
        await speak('Only one?', there)
        await speak('Yes, one', there, act)
      },
      [
        { notificationType: 'listShare' },
        { notificationType: 'personAdded' },
        { notificationType: 'subscription', activityMessage: 'Any' },
        { notificationType: 'subscription', activityMessage: 'Yes, one' },
      ],
    ],
    [
      'a mention that an edit brings, and no other edit',
      async ({ say, act, listId }) => {
        const { uuid } = await say('Look')
        for (const message of ['Look @jonas', 'Look here @jonas'])
          await act('UPDATE_LIST_COMMENT', { listId, uuid }, { message })
      },
      [{ notificationType: 'mention', activityMessage: 'Look here @jonas' }],
    ],
    [
      'nothing of a comment that was deleted',
      async ({ say, act, listId }) => act('DEPRECATE_LIST_COMMENT', { listId, uuid: (await say('@jonas')).uuid }, {}),
      [],
    ],
    [
      'an assignment, and from then on what happens to that entry',
      async ({ act, one, assigned, staged, titled, addEntry, jonas }) => {
        // What is written there at once belongs to the task, until he has read that it is his.
        for (const values of [assigned, titled('Tea'), staged(2)]) await act('UPDATE_LIST_ENTRY', one, values)
        await addEntry('Jam')
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
        await act('UPDATE_LIST_ENTRY', one, titled('Milk'))
      },
      [
        { notificationType: 'personAdded', listEntryDisplayString: 'Tea' },
        { notificationType: 'subscription', activityChangedData: { categories: { valueToIsDone: true } } },
        { notificationType: 'subscription', activityChangedData: { text: { valueTo: 'Milk' } } },
      ],
    ],
    [
      'the assignment alone, if he has chosen so',
      async ({ asJonas, addEntry, act, listId, assigned, staged }) => {
        await asJonas('UPDATE_CURRENT_USER_SETTINGS', {}, { createEntrySubscriptionWhenAssigned: false })
        await act('UPDATE_LIST_ENTRY', { listId, uuid: (await addEntry('Jam', assigned)).uuid }, staged(2))
      },
      [{ notificationType: 'personAdded', listEntryDisplayString: 'Jam' }],
    ],
    [
      'nothing of an assignment that is taken back at once, nor of what happens there later',
      async ({ act, one, assigned, unassigned, staged }) => {
        for (const values of [assigned, unassigned, staged(2)]) await act('UPDATE_LIST_ENTRY', one, values)
      },
      [],
    ],
    [
      'of each entry that is given to others, also of many at once',
      async ({ act, addEntry, listId, assigned, field, jonas }) => {
        const listEntryUuids = []
        for (const title of ['Jam', 'Tea']) listEntryUuids.push((await addEntry(title, assigned)).uuid)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
        const many = { listEntryUuids, listElementId: field('assignments').id }
        await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'set', value: [] })
      },
      [
        { notificationType: 'personAdded' },
        { notificationType: 'personAdded' },
        ...['Jam', 'Tea'].map(listEntryDisplayString => ({
          listEntryDisplayString,
          activityChangedData: { persons: { valueTo: [] } },
        })),
      ],
    ],
    [
      'of a copy by the name that it gets at once',
      async ({ act, addEntry, listId, assigned, titled, jonas }) => {
        const { uuid } = await addEntry('Jam', assigned)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
        const copy = createUUID()
        await act('COPY_LIST_ENTRIES', { listId }, { listEntryUuids: [uuid], listEntryUuidMap: { [uuid]: copy } })
        await act('UPDATE_LIST_ENTRY', { listId, uuid: copy }, titled('Tea'))
      },
      [
        { notificationType: 'personAdded', listEntryDisplayString: 'Jam' },
        { notificationType: 'personAdded', listEntryDisplayString: 'Tea' },
      ],
    ],
    [
      'nothing of a copy that is given to others at once, and again of one that is given back',
      async ({ act, addEntry, listId, assigned, unassigned, staged }) => {
        for (const later of [[unassigned], [unassigned, assigned]]) {
          const { uuid } = await addEntry(later.length > 1 ? 'Tea' : 'Jam', assigned)
          for (const values of [...later, staged(2)]) await act('UPDATE_LIST_ENTRY', { listId, uuid }, values)
        }
      },
      [
        { notificationType: 'personAdded', listEntryDisplayString: 'Tea' },
        { notificationType: 'subscription', listEntryDisplayString: 'Tea' },
      ],
    ],
    [
      'nothing of entries that were added by mistake and are gone before he has read of them, alone or together',
      async ({ act, addEntry, listId, assigned, jonas }) => {
        const add = async (...titles: string[]) => {
          const added = []
          for (const title of titles) added.push((await addEntry(title, assigned)).uuid)
          return added
        }
        const archive = (listEntryUuids: string[]) => act('DEPRECATE_LIST_ENTRIES', { listId }, { listEntryUuids })
        await archive(await add('Jam', 'Tea'))
        for (const uuid of await add('Oil')) await act('DEPRECATE_LIST_ENTRY', { listId, uuid }, {})
        const read = await add('Salt')
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
        await archive(read)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isNew: true } })
      },
      [
        { notificationType: 'personAdded', listEntryDisplayString: 'Salt' },
        { notificationType: 'subscription', activityType: 3 },
      ],
    ],
    [
      'nothing of what an automation did when a card was dropped by mistake',
      async ({ act, runtime, people, signInSample, one, assigned, unassigned, staged }) => {
        const origin = { provider: 'automation', data: {} }
        const automation = runtime.actAs({ ...people.findCaller(signInSample()), origin })
        for (const values of [assigned, staged(2)]) await automation('UPDATE_LIST_ENTRY', one, values)
        await act('UPDATE_LIST_ENTRY', one, { ...unassigned, ...staged(1) })
      },
      [],
    ],
    [
      'an assignment that is made for good after it was taken back',
      async ({ act, one, assigned, unassigned, staged }) => {
        for (const values of [assigned, unassigned, assigned, staged(2)]) await act('UPDATE_LIST_ENTRY', one, values)
      },
      [{ notificationType: 'personAdded' }, { notificationType: 'subscription' }],
    ],
    [
      'once of an assignment from which he was taken off for a moment',
      async ({ act, one, assigned, unassigned, runtime }) => {
        await act('UPDATE_LIST_ENTRY', one, assigned)
        for (const table of ['activities', 'notifications', 'subscriptions'])
          runtime.database.exec(`UPDATE ${table} SET created_at = '2026-01-05T08:00:00.000Z'`)
        for (const values of [unassigned, assigned]) await act('UPDATE_LIST_ENTRY', one, values)
      },
      [{ notificationType: 'personAdded', created_at: '2026-01-05T08:00:00.000Z' }],
    ],
    [
      'that he is not assigned, when he has read of it already',
      async ({ act, jonas, one, assigned, unassigned, staged }) => {
        await act('UPDATE_LIST_ENTRY', one, assigned)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
        for (const values of [unassigned, staged(2)]) await act('UPDATE_LIST_ENTRY', one, values)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isNew: true } })
      },
      [
        { notificationType: 'personAdded' },
        { notificationType: 'subscription', activityChangedData: { persons: { valueTo: [] } } },
      ],
    ],
    [
      'a reaction, and nothing that he did himself',
      async ({ asJonas, act, listId, followList }) => {
        await followList()
        const { uuid } = await asJonas(
          'CREATE_LIST_COMMENT',
          { listId, uuid: createUUID() },
          { message: 'Done, @jonas' },
        )
        for (const by of [asJonas, act]) await by('ADD_LIST_COMMENT_REACTION', { listId, uuid }, { emoji: '👍' })
      },
      [
        {
          notificationType: 'reaction',
          activityMessage: '👍',
          activityParentMessage: 'Done, @jonas',
          senderUsername: 'mara',
        },
      ],
    ],
    [
      'no reaction that was taken back',
      async ({ asJonas, act, listId }) => {
        const { uuid } = await asJonas('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message: 'Done' })
        for (const emoji of ['👍', '🎉']) await act('ADD_LIST_COMMENT_REACTION', { listId, uuid }, { emoji })
        await act('DEPRECATE_LIST_COMMENT_REACTION', { listId, uuid }, { emoji: '👍' })
      },
      [{ notificationType: 'reaction', activityMessage: '🎉' }],
    ],
    [
      'of the entries of a filter that he follows, also when they leave it',
      async ({ asJonas, jonas, act, list, listId, one, field, stages, staged, titled }) => {
        const filterTree = {
          AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[1]], modus: 'contains' }] },
        }
        const { uuid } = await asJonas('CREATE_LIST_FILTER', { listId, uuid: createUUID() }, {
          name: 'Begun',
          filterTree,
        } as object)
        await jonas.ask(
          'POST users/me/subscriptions/lists/:listAllId/filter/:filterAllId',
          {},
          { ...list, filterAllId: uuid },
        )
        for (const values of [titled('Tea'), staged(1)]) await act('UPDATE_LIST_ENTRY', one, values)
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
        for (const values of [staged(2), titled('Jam')]) await act('UPDATE_LIST_ENTRY', one, values)
      },
      [['In progress'], ['Done']].map(valueToAsStrings => ({
        activityChangedData: { categories: { valueToAsStrings } },
      })),
    ],
    [
      'nothing that he follows by titles of a list that he does not see',
      async ({ ask, asJonas, jonas, act, list, listId, one, workspaceId, addField, titled }) => {
        const clients = await ask(
          'POST workspaces/:workspaceAllId/lists',
          { name: 'Clients' },
          {
            workspaceAllId: workspaceId,
          },
        )
        const [name] = await ask('GET lists/:listAllId/elements', { listAllId: clients.id })
        const client = { listId: clients.id, uuid: createUUID() }
        await act('CREATE_LIST_ENTRY', client, toValue(`${name?.uuid as string}_text`, 'Secret Ltd'))
        const references = await addField('References', { childListUUID: clients.uuid })
        const term = { elementId: allElementsFilterId, text: 'Secret', modus: 'contains' }
        const { uuid } = await asJonas('CREATE_LIST_FILTER', { listId, uuid: createUUID() }, {
          name: 'Secret',
          filterTree: { AND: { TERMS: [term] } },
        } as object)
        const filter = { ...list, filterAllId: uuid }
        await jonas.ask('POST users/me/subscriptions/lists/:listAllId/filter/:filterAllId', {}, filter)
        await act('UPDATE_LIST_ENTRY', one, toValue(`${references.uuid}_references`, [client.uuid]))
        await act('UPDATE_LIST_ENTRY', one, titled('Tea'))
        await act('UPDATE_LIST_ENTRY', one, titled('Secret tea'))
      },
      [{ notificationType: 'subscription', listEntryDisplayString: 'Secret tea' }],
    ],
    [
      'nothing after he has stopped following',
      async ({ followList, jonas, list, say }) => {
        await followList().then(followList)
        await jonas.ask('DELETE users/me/subscriptions/lists/:listAllId', list)
        await say('Hello')
      },
      [],
    ],
    [
      'of files that come one by one together, read in between or not, and of none that was taken out again',
      async ({ url, signInSample, listId, entry, field, followList, act, one, jonas }) => {
        await followList()
        const elementUuid = field('files').uuid
        const address = `${url}/api/v1/lists/${listId}/entries/${entry.uuid}/elements/${elementUuid}/files`
        const uploaded: number[] = []
        for (const name of ['front.jpg', 'wrong.jpg', 'back.jpg']) {
          const body = new FormData()
          body.set('file', new File(['…'], name))
          const headers = { authorization: `Bearer ${signInSample()}` }
          uploaded.push((await (await fetch(address, { method: 'POST', headers, body })).json()).id)
          if (name === 'wrong.jpg')
            await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
        }
        await act('DEPRECATE_LIST_ENTRY_FILE', one, { fileId: uploaded[1] as number, elementUuid })
      },
      [
        {
          activityChangedData: {
            files: { valueFromAsStrings: [], valueToAsStrings: ['front.jpg', 'back.jpg'] },
          },
        },
      ],
    ],
    [
      'once of an entry that is renamed and renamed again before he has read of it',
      async ({ followList, act, one, titled, staged }) => {
        await followList()
        for (const values of [titled('Tee'), staged(1), titled('Tea')]) await act('UPDATE_LIST_ENTRY', one, values)
      },
      [
        { listEntryDisplayString: 'Tea', activityChangedData: { text: { valueFrom: 'Milk', valueTo: 'Tea' } } },
        { activityChangedData: { categories: {} } },
      ],
    ],
    [
      'once of a card that passes columns on its way',
      async ({ followList, act, one, staged }) => {
        await followList()
        for (const stage of [1, 2] as const) await act('UPDATE_LIST_ENTRY', one, staged(stage))
      },
      [{ activityChangedData: { categories: { valueFromAsStrings: ['To do'], valueToAsStrings: ['Done'] } } }],
    ],
    [
      'nothing of what is taken back before he has read of it, and what he has read of',
      async ({ followList, act, one, listId, entry, staged, titled, jonas }) => {
        await followList()
        await act('UPDATE_LIST_ENTRY', one, staged(2))
        await act('UPDATE_LIST_ENTRY', one, titled('Tea'))
        await act('UPDATE_LIST_ENTRY', one, staged(0))
        await act('DEPRECATE_LIST_ENTRY', { listId, uuid: entry.uuid }, {})
        await act('RESTORE_LIST_ENTRY', { listId, uuid: entry.uuid }, {})
        await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
        await act('UPDATE_LIST_ENTRY', one, titled('Milk'))
      },
      ['Tea', 'Milk'].map(valueTo => ({ activityChangedData: { text: { valueTo } } })),
    ],
    [
      'once of many that were changed by mistake and set back one by one, and of what else becomes of them',
      async ({ followList, act, listId, entry, addEntry, field, stages, staged }) => {
        const jam = await addEntry('Jam')
        await followList()
        const many = { listEntryUuids: [entry.uuid, jam.uuid], listElementId: field('stage').id }
        await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'set', value: [stages[1]] })
        for (const { uuid } of [entry, jam]) await act('UPDATE_LIST_ENTRY', { listId, uuid }, staged(0))
        await act('UPDATE_LIST_ENTRY', { listId, uuid: jam.uuid }, staged(2))
      },
      [{ activityBulk_rowcount: 2 }, { listEntryDisplayString: 'Jam' }],
    ],
    [
      'once of very many, of which no history tells, that an undo sets back',
      async ({ followList, act, listId, field, stages, staged }) => {
        const uuids = Array.from({ length: 201 }, createUUID)
        await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: uuids.map(uuid => ({ uuid, ...staged(0) })) })
        await followList()
        const many = { listEntryUuids: uuids, listElementId: field('stage').id }
        await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'set', value: [stages[1]] })
        const [undone, changed] = uuids as [string, string]
        await act('UPDATE_LIST_ENTRY', { listId, uuid: undone }, { ...staged(0), keepsSubtasks: true })
        await act('UPDATE_LIST_ENTRY', { listId, uuid: changed }, staged(2))
      },
      [{ activityBulk_rowcount: 201 }, { activityChangedData: { categories: { valueToAsStrings: ['Done'] } } }],
    ],
    [
      'that an entry is his which was archived by mistake as soon as it was added, once it is back',
      async ({ addEntry, act, listId, assigned }) => {
        const { uuid } = await addEntry('Jam', assigned)
        await act('DEPRECATE_LIST_ENTRY', { listId, uuid }, {})
        await act('RESTORE_LIST_ENTRY', { listId, uuid }, {})
      },
      [{ notificationType: 'personAdded', listEntryDisplayString: 'Jam' }],
    ],
    [
      'what was said to him in an entry that was archived by mistake as soon as it was added, and that it is his',
      async ({ addEntry, act, listId, assigned }) => {
        const { uuid } = await addEntry('Jam', assigned)
        const place = { listId, listEntryUuid: uuid, uuid: createUUID() }
        await act('CREATE_LIST_ENTRY_COMMENT', place, { message: 'Please check @jonas' })
        await act('DEPRECATE_LIST_ENTRY', { listId, uuid }, {})
        await act('RESTORE_LIST_ENTRY', { listId, uuid }, {})
      },
      [{ notificationType: 'mention' }, { notificationType: 'personAdded' }],
    ],
    [
      'once that a list is shared, however often he was taken off it',
      async ({ act, listId, jonas }) => {
        const access = { userUUID: jonas.uuid, roleId: 'listUser' }
        await act('DELETE_LIST_ACCESS', { listId }, { uuid: jonas.accessUuid })
        for (const uuid of [createUUID(), createUUID()]) {
          await act('CREATE_LIST_ACCESS', { listId }, { ...access, uuid })
          await act('DELETE_LIST_ACCESS', { listId }, { uuid })
        }
        await act('CREATE_LIST_ACCESS', { listId }, { ...access, uuid: createUUID() })
      },
      [{ notificationType: 'listShare' }],
    ],
    [
      'nothing of a group of his that comes into a list where he is already',
      async ({ act, ask, listId, jonas }) => {
        const { primaryOrganizationId: organizationId } = await ask('GET users/me/organizations')
        const access = { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationUser' } as const
        await act('CREATE_ORGANIZATION_ACCESS', { organizationId }, access)
        const group = await act('CREATE_GROUP', { organizationId }, { uuid: createUUID(), name: 'Sales' })
        await act('ADD_GROUP_USER', { id: group.id, organizationId }, { userId: jonas.userId })
        const given = { uuid: createUUID(), groupUUID: group.uuid, roleId: 'readOnlyListUser' } as const
        await act('CREATE_LIST_ACCESS', { listId }, given)
      },
      [],
    ],
    [
      'of a comment that names him no more as whoever follows the entry, or not at all',
      async ({ act, say, listId, addEntry, assigned }) => {
        const rename = async (uuid: string) => act('UPDATE_LIST_COMMENT', { listId, uuid }, { message: 'Look @tomasz' })
        await rename((await say('Look @jonas')).uuid)
        const mine = await addEntry('Jam', assigned)
        const onMine = { listId, listEntryUuid: mine.uuid, uuid: createUUID() }
        await act('CREATE_LIST_ENTRY_COMMENT', onMine, { message: 'Look @jonas' })
        await rename(onMine.uuid)
      },
      [{ notificationType: 'personAdded' }, { notificationType: 'subscription', activityMessage: 'Look @tomasz' }],
    ],
    [
      'that nothing holds up his task any more, unless what it waited for is open again',
      async ({ act, field, one, addEntry, assigned, staged }) => {
        const waits = toValue(`${field('dependencies').uuid}_references`, [one.uuid])
        await addEntry('Jam', { ...assigned, ...waits })
        await act('UPDATE_LIST_ENTRY', one, staged(2))
        await act('UPDATE_LIST_ENTRY', one, staged(0))
        await act('UPDATE_LIST_ENTRY', one, staged(2))
      },
      [{ notificationType: 'personAdded' }, { notificationType: 'subscription', activityType: 17 }],
    ],
    [
      'quietly in a list that he has muted, unless he is named',
      async ({ asJonas, listId, followList, say }) => {
        await asJonas(
          'UPDATE_CURRENT_USER_SETTINGS',
          {},
          { notificationSettingsPerList: { [listId]: { muted_at: '2031-03-03T08:00:00.000Z' } } },
        )
        await followList()
        for (const message of ['Hello', '@jonas']) await say(message)
      },
      [{ isMuted: true }, { isMuted: false }],
    ],
    [
      'whatever an earlier version has stored as his settings',
      async ({ runtime, jonas, followList, say }) => {
        const senseless = { notificationSettings: { comments: null, mentions: 5 }, chats: [null], language: {} }
        runtime.database
          .prepare('UPDATE users SET settings = ? WHERE id = ?')
          .run(JSON.stringify(senseless), jonas.userId)
        await followList()
        for (const message of ['Hello', '@jonas']) await say(message)
      },
      [{ isNew: true }, { isNew: true }],
    ],
    [
      'the first word of a private chat',
      async ({ ask, act, jonas }) => {
        const { id } = await act('ENSURE_PRIVATE_CHAT', {}, { targetUserId: jonas.userId })
        await ask('POST users/me/workspaces/:workspaceAllId/activities', { message: 'Lunch?' }, { workspaceAllId: id })
      },
      [{ notificationType: 'privateChat', activityMessage: 'Lunch?' }],
    ],
    [
      'once of several entries that are moved, and that they were not removed',
      async ({ ask, act, addEntry, listId, workspaceId, entry, followList, runtime, jonas }) => {
        const place = { workspaceAllId: workspaceId }
        const { id } = await ask(
          'POST workspaces/:workspaceAllId/lists',
          { name: 'Later', resourceType: 'taskList' },
          place,
        )
        const other = await addEntry('Jam')
        await followList()
        const listEntryUuids = [entry.uuid, other.uuid]
        await act(
          'MOVE_LIST_ENTRIES_TO_LIST',
          { listId },
          { listEntryUuids, targetListId: id, deprecateSourceEntries: true },
        )
        const [told] = findNotifications(runtime.database, 'receiverId = ? ORDER BY id DESC', jonas.userId)
        const user = readAccount(runtime.database, jonas.userId) as Account
        const page = openInbox({ database: runtime.database, caller: { user } })
        expect(writeNotificationLetter(user, [page.show(told as Notification)], '').subject).toBe(
          'Mara Lindqvist moved 2 entries to another list',
        )
        const { activities } = await ask('GET lists/:listAllId/activities', { listAllId: id })
        expect(activities.map(({ changedData }) => changedData)).toContainEqual({
          listFrom: expect.objectContaining({ name: 'Tasks' }),
          listTo: expect.objectContaining({ name: 'Later' }),
        })
      },
      [{ notificationType: 'subscription', activityBulk_rowcount: 2 }],
    ],
    [
      'nothing anew of a task of his that moves to another list',
      async ({ ask, act, workspaceId, one, assigned, jonas, runtime }) => {
        const place = { workspaceAllId: workspaceId }
        const given = { name: 'Later', resourceType: 'taskList' } as const
        const { id } = await ask('POST workspaces/:workspaceAllId/lists', given, place)
        const { uuid: userUUID } = readAccount(runtime.database, jonas.userId) as Account
        await act('CREATE_LIST_ACCESS', { listId: id }, { uuid: createUUID(), userUUID })
        await act('UPDATE_LIST_ENTRY', one, assigned)
        const move = { listEntryUuids: [one.uuid], targetListId: id, deprecateSourceEntries: true }
        await act('MOVE_LIST_ENTRIES_TO_LIST', { listId: one.listId }, move)
      },
      [
        { notificationType: 'listShare' },
        { notificationType: 'personAdded', listName: 'Later' },
        { notificationType: 'subscription', activityChangedData: { listTo: { name: 'Later' } } },
      ],
    ],
    [
      'of many entries that are his at once how many there are, behind the first of them',
      async ({ act, listId, jonas, field }) => {
        const uuids = Array.from({ length: 22 }, createUUID)
        await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: uuids.map(uuid => ({ uuid })) })
        const many = { listEntryUuids: uuids, listElementId: field('assignments').id }
        await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'add', value: [jonas.userId] })
      },
      [...Array(20).fill({ notificationType: 'personAdded' }), { activityBulk_rowcount: 22 }],
    ],
    [
      'nothing of many entries that were given to him by mistake and taken back one by one',
      async ({ act, listId, jonas, field, unassigned }) => {
        const uuids = Array.from({ length: 22 }, createUUID)
        await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: uuids.map(uuid => ({ uuid })) })
        const many = { listEntryUuids: uuids, listElementId: field('assignments').id }
        await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'add', value: [jonas.userId] })
        for (const uuid of uuids) await act('UPDATE_LIST_ENTRY', { listId, uuid }, unassigned)
      },
      [],
    ],
    [
      'so much of what an automation does to many entries',
      async ({ addEntry, listId, assigned, runtime, people, signInSample }) => {
        const origin = { provider: 'automation', data: {} }
        const automation = runtime.actAs({ ...people.findCaller(signInSample()), origin })
        for (let index = 0; index < 22; index++) {
          const { uuid } = await addEntry(`Jar ${index}`)
          await automation('UPDATE_LIST_ENTRY', { listId, uuid }, assigned)
        }
      },
      Array.from({ length: 20 }, (_, index) => ({
        notificationType: 'personAdded',
        listEntryDisplayString: `Jar ${index}`,
      })),
    ],
    [
      'what a message without words carries',
      async ({ act, listId, entry, jonas }) => {
        const chat = await act('ENSURE_PRIVATE_CHAT', {}, { targetUserId: jonas.userId })
        const task = { type: 'ListEntry', listId, listEntryUUID: entry.uuid }
        const hidden = { ...task, listEntryUUID: createUUID() }
        for (const enrichments of [[task], [hidden]])
          await act(
            'CREATE_WORKSPACE_COMMENT',
            { workspaceId: chat.id, uuid: createUUID() },
            { message: '', enrichments },
          )
      },
      [{ activityMessage: 'Milk' }, { activityMessage: '1 entry' }],
    ],
    [
      'what is written to all who are in a folder',
      async ({ act, workspaceId, jonas, runtime }) => {
        const { uuid: userUUID } = readAccount(runtime.database, jonas.userId) as Account
        await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { uuid: createUUID(), userUUID })
        await act('CREATE_WORKSPACE_COMMENT', { workspaceId, uuid: createUUID() }, { message: 'The gate is open' })
      },
      [{ notificationType: 'workspaceShare' }, { notificationType: 'groupChat', activityMessage: 'The gate is open' }],
    ],
    [
      'nothing of a list that is no longer his to see',
      async ({ say, act, listId, jonas }) =>
        say('@jonas').then(() => act('DELETE_LIST_ACCESS', { listId }, { uuid: jonas.accessUuid })),
      [],
    ],
  ])('%s', async (_, happen, expected) => {
    const opened = await openWithJonas()
    expect(opened.shared).toMatchObject([{ notificationType: 'listShare', listName: 'Tasks' }])
    await happen(opened)
    expect(await opened.inbox()).toMatchObject(expected)
    expect(await opened.jonas.ask('GET users/me/new-notifications-in-minimal-format')).toHaveLength(expected.length)
  })
})

test('neither following nor being named shows what is hidden, and nobody reads the notifications of others', async () => {
  const { act, ask, one, assigned, unassigned, staged, titled, say, followList, jonas, inbox } = await openWithJonas(
    ({ field }) => ({
      elementRestrictions: { mode: 'denyList', elementIds: [field('stage').id] },
      entryRestrictions: {
        filter: { AND: { TERMS: [{ elementId: field('title').id, text: 'Milk', modus: 'contains' }] } },
      },
    }),
  )
  await followList()
  await act('UPDATE_LIST_ENTRY', one, staged(2))
  await say('seen')
  const seen = await inbox()
  expect(seen).toMatchObject([{ activityMessage: 'seen' }])
  expect(
    (await ask('GET users/me/notifications/:notificationAllId', { notificationAllId: seen[0]?.id as number })).error
      ?.statusCode,
  ).toBe(404)

  await act('UPDATE_LIST_ENTRY', one, assigned)
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  await act('UPDATE_LIST_ENTRY', one, titled('secret'))
  await say('@jonas')
  await act('UPDATE_LIST_ENTRY', one, unassigned)
  expect(await inbox()).toEqual([])
})

test('whoever is taken off an entry hears so also when it leaves their sight, and nothing else of it', async () => {
  const { act, listId, one, assigned, unassigned, titled, say, field, addEntry, jonas, inbox } = await openWithJonas(
    ({ field }) => ({
      entryRestrictions: {
        filter: { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } },
      },
    }),
  )
  await act('UPDATE_LIST_ENTRY', one, assigned)
  const others = [await addEntry('Jam', assigned), await addEntry('Tea', assigned)]
  await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  await act('UPDATE_LIST_ENTRY', one, { ...unassigned, ...titled('secret') })
  await say('@jonas')
  const many = { listEntryUuids: others.map(({ uuid }) => uuid), listElementId: field('assignments').id }
  await act('BULK_ACTION_LIST_ENTRIES', { listId }, { ...many, bulkAction: 'set', value: [] })
  const told = await inbox()
  expect(told).toMatchObject(
    ['Milk', 'Jam', 'Tea'].map(listEntryDisplayString => ({
      listEntryDisplayString,
      activityChangedData: { persons: { valueFrom: [jonas.userId], valueFromAsStrings: [expect.any(String)] } },
    })),
  )
  expect(JSON.stringify(told)).not.toContain('secret')
})

/** What a device hears of notices of one kind. Others may still be on their way to it. */
const pushesOf = (heard: Awaited<ReturnType<OpenedInbox['listen']>>['heard'], type: NotificationType) =>
  heard.flatMap(message => {
    if (message.messagetype !== 'push' || message.modelName !== 'notifications') return []
    const told = message.data?.[0]
    return told?.notificationType === type ? [[message.action, told.activityMessage]] : []
  })

test('whoever has not read a comment yet is shown at once what it says now', async () => {
  const { listen, jonas, say, act, listId } = await openWithJonas()
  const { heard } = await listen(jonas.token)
  const { uuid } = await say('At ten, @jonas')
  await expect.poll(() => pushesOf(heard, 'mention')).toEqual([['create', 'At ten, @jonas']])
  await act('UPDATE_LIST_COMMENT', { listId, uuid }, { message: 'At eleven, @jonas' })
  await expect.poll(() => pushesOf(heard, 'mention').at(-1)).toEqual(['update', 'At eleven, @jonas'])
})

test('the device on which somebody acts hears what follows for their notices, but not what it did to them itself', async () => {
  const { listen, jonas, signIn, listId, entry } = await openWithJonas()
  const { id, heard } = await listen(jonas.token)
  const onDevice = signIn(jonas.token, { quietConnection: id })
  const reminder = { uuid: createUUID() }
  const given = { listId, entryId: entry.id as number, alarmDate: new Date(Date.now() - 1000).toISOString() }
  await onDevice('POST reminders/:uuid', given, reminder)
  const readActions = () => pushesOf(heard, 'reminder').map(([action]) => action)
  await expect.poll(readActions).toEqual(['create'])
  await onDevice('PUT users/me/notifications', { where: {}, update: { isRead: true } })
  await onDevice('PUT reminders/:uuid', { reminder: { checked_at: new Date().toISOString() } }, reminder)
  await expect.poll(readActions).toEqual(['create', 'update'])
})
