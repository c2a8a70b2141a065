import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import { getSuggestionsForList } from '#shared/automations/suggestions'
import { activityTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'

test('each rule that a project is offered can be saved as it is, and does what it says', async () => {
  const { ask, workspaceId, signInSample, url } = await openList()
  const { id: me, organizationId } = await ask('GET auth/currentuser')
  const list = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Café', resourceType: 'project' },
    { workspaceAllId: workspaceId },
  )
  const place = { listAllId: list.id }
  const listElements = await ask('GET lists/:listAllId/elements', place)
  const field = (role: string) => listElements.find(({ resourceRole }) => resourceRole === role)
  const [todo, doing, done] = field('stage')?.elementData?.predefinedCategories?.map(({ id }) => id) ?? []
  /** `{ title_text: 'Oven' }`, by the roles of the fields. */
  const valuesOf = (given: object): EntryValues =>
    Object.fromEntries(
      Object.entries(given).map(([name, value]) => [name.replace(/^[^_]+/, role => field(role)?.uuid ?? role), value]),
    )
  const upload = async (): Promise<StoredFile> => {
    const body = new FormData()
    body.set('uuid', createUUID())
    body.set('file', new File(['Plan'], 'plan.txt'))
    const headers = { authorization: `Bearer ${signInSample()}` }
    return (await fetch(`${url}/api/v1/lists/${list.id}/files`, { method: 'POST', headers, body })).json()
  }
  const inFiveDays = new Date(Date.now() + 5 * 86_400_000).toISOString().slice(0, 10)
  const comments = async () => {
    const { activities } = await ask('GET lists/:listAllId/activities', place)
    return activities.filter(({ type }) => type === activityTypes.TYPE.COMMENT).map(({ message }) => message)
  }

  const cases: readonly [name: string, first: object, then: object, after: object][] = [
    ['DONE_ARCHIVE_ENTRY', {}, { stage_categories: [done] }, { deprecated_at: expect.any(String) }],
    ['CREATED_SET_DUE_DATE', {}, {}, { dueDate_date: inFiveDays }],
    ['WORKLOAD_GREATER_ASSIGN_ME', { workload_number: 10 }, { workload_number: 11 }, { assignments_persons: [me] }],
    ['IN_PROGRESS_ASSIGN_MEMBER', {}, { stage_categories: [doing] }, { assignments_persons: [me] }],
    ['IN_PROGRESS_CREATE_COMMENT', {}, { stage_categories: [doing] }, {}],
    ['IN_PROGRESS_UPDATE_NOTES', {}, { stage_categories: [doing] }, { notes_text: 'Work on Oven has started' }],
    [
      'ATTACHMENT_UPLOADED_MOVE_TO_IN_PROGRESS',
      { stage_categories: [todo] },
      { files_files: [(await upload()).id] },
      { stage_categories: [doing] },
    ],
    [
      'ASSIGNEES_REMOVED_CLEAR_DUE_DATE',
      { assignments_persons: [me], dueDate_date: '2031-03-02' },
      { assignments_persons: [] },
      { dueDate_date: null },
    ],
  ]
  const say = (key: string, values?: Record<string, string>) => (values ? `Work on ${values.title} has started` : key)
  const suggestions = getSuggestionsForList({ list, listElements, userId: me, say })
  expect(suggestions.map(({ name }) => name.replace(/.*WHEN_ENTRY_/, ''))).toEqual(cases.map(([name]) => name))
  const countFor = (resourceType: List['resourceType'], fields = listElements) =>
    getSuggestionsForList({ list: { ...list, resourceType }, listElements: fields, userId: me, say }).length
  const withoutStage = listElements.filter(({ resourceRole }) => resourceRole !== 'stage')
  expect([countFor('taskList'), countFor('database'), countFor('project', withoutStage)]).toEqual([3, 0, 3])

  for (const [index, [name, first, then, after]] of cases.entries()) {
    const path = { organizationId: organizationId as number, automationUUID: createUUID() }
    const { automation } = suggestions[index] as (typeof suggestions)[number]
    const payload = { ...automation, actions: [...automation.actions] }
    const saved = await ask('POST organizations/:organizationId/automations/:automationUUID', payload, path)
    expect([name, saved.error]).toEqual([name, undefined])
    const uuid = createUUID()
    const entry = { ...place, entryAllId: uuid }
    const read = (): Promise<ListEntry> => ask('GET lists/:listAllId/entries/:entryAllId', entry)
    await ask('POST lists/:listAllId/entries', { uuid, ...valuesOf({ title_text: 'Oven', ...first }) }, place)
    const runs = async () =>
      (await ask('GET organizations/:organizationId/automations/:automationUUID/activities', path)).activities.filter(
        ({ type }) => type === activityTypes.TYPE.AUTOMATION_RUN,
      )
    // What was there before the change sets nothing off.
    if (Object.keys(then).length) {
      await ask('PUT lists/:listAllId/entries/:entryAllId', valuesOf({ title_text: 'Oven' }), entry)
      expect([name, await runs()]).toEqual([name, []])
      await ask('PUT lists/:listAllId/entries/:entryAllId', valuesOf(then), entry)
    }
    await expect.poll(runs).toHaveLength(1)
    expect(await runs()).toMatchObject([
      { changedData: { context: { actions: { [automation.actions[0]?.uuid as string]: { uuid } } } } },
    ])
    expect(await read()).toMatchObject(valuesOf(after))
    await ask('DELETE organizations/:organizationId/automations/:automationUUID', path)
  }
  expect(await comments()).toEqual(['Work on Oven has started'])
})
