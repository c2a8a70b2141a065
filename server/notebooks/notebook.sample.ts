import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { getSyntaxForTaskReference } from '#shared/notebook/references'
import { planTexts } from '#shared/notebook/save-text'
import { isSameTitle } from '#shared/notebook/titles'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { readElements } from '../elements/elements'
import { readListsIn } from '../lists/changing'
import { defineSample } from '../sample/define-sample'
import { name, pages, tasks } from './sample-pages'

/** A notebook as a team keeps it: pages that refer to each other, tasks in the texts, and a day of its diary. */
export default defineSample(({ act, words, day, database, people, user }) => {
  const workspace = act(
    'CREATE_WORKSPACE',
    {},
    { name: words(name), resourceType: 'notebook', ownerAppType: 'quillbrook' },
  )
  const workspaceId = workspace.id as number
  for (const colleague of ['jonas', 'amira', 'tomasz'] as const)
    act(
      'CREATE_WORKSPACE_ACCESS',
      { workspaceId },
      { uuid: createUUID(), userUUID: readAccount(database, people[colleague])?.uuid, roleId: 'workspaceUser' },
    )
  const lists = readListsIn(database, workspaceId)
  const [notesId, tasksId] = ['notesList', 'taskList'].map(
    type => lists.find(({ resourceType }) => resourceType === type)?.id as number,
  ) as [number, number]
  const elements = findNotebookElements(readElements(database, notesId))
  const keys = notebookKeysOf(elements)

  const taskFields = readElements(database, tasksId)
  const [title, stage] = ['title', 'stage'].map(role => taskFields.find(({ resourceRole }) => resourceRole === role))
  const done = stage?.elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'done')
  const uuidOfTask = new Map(Object.keys(tasks).map(key => [key, createUUID()]))
  act(
    'CREATE_LIST_ENTRIES_BULK',
    { listId: tasksId },
    {
      entries: Object.entries(tasks).map(([key, task]) => ({
        uuid: uuidOfTask.get(key),
        [`${title?.uuid}_text`]: words(task.title),
        ...(task.isDone && { [`${stage?.uuid}_categories`]: [done?.id] }),
      })),
    },
  )

  const titleOfDay = new Intl.DateTimeFormat(user.settings?.language === 'de' ? 'de' : 'en', {
    dateStyle: 'long',
    timeZone: 'UTC',
  })
  const made = pages.map(page => {
    const date = page.daysAgo === undefined ? undefined : day(-page.daysAgo)
    return { ...page, uuid: createUUID(), date, title: date ? titleOfDay.format(Date.parse(date)) : words(page.title) }
  })
  act(
    'CREATE_LIST_ENTRIES_BULK',
    { listId: notesId },
    {
      entries: made.map(({ uuid, title: own, date }) => ({
        uuid,
        [keys.text]: own,
        [keys.connected]: true,
        ...(date && { [keys.diaryDate]: date, [`${elements.diaryDateElement?.uuid}_hasTime`]: false }),
      })),
    },
  )

  for (const { uuid, blocks } of made) {
    const lines = blocks.map(block => words(block))
    const texts = lines.map(line =>
      line.trimStart().replace(/\{(\w+)\}/g, (_, key: string) => getSyntaxForTaskReference(uuidOfTask.get(key) ?? '')),
    )
    const { values } = planTexts(texts, {
      keys,
      createUUID,
      findPageByTitle: wanted => made.find(page => isSameTitle(page.title, wanted)),
      findTaskTitle: () => undefined,
    })
    const subentryWrappers = lines.map((line, index) => ({
      targetDepth: 1 + (/^\t*/.exec(line)?.[0].length ?? 0),
      entry: { uuid: createUUID(), ...values[index], [keys.connected]: true },
    }))
    const listElementUuid = elements.subentriesElement?.uuid as string
    act('CREATE_SUBENTRIES_BULK', { listId: notesId, uuid }, { subentryWrappers, listElementUuid })
  }
  return undefined
})
