import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import {
  getDefaultSyntaxForPageReference,
  getSyntaxForPageReferenceWithoutHashtag,
  getSyntaxForTaskReference,
} from '#shared/notebook/references'
import { planTexts } from '#shared/notebook/save-text'
import { isSameTitle } from '#shared/notebook/titles'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { readElements } from '../elements/elements'
import { readListsIn } from '../lists/changing'
import { defineSample } from '../sample/define-sample'
import { localeIn } from '../texts'
import { name, pages, tasks } from './sample-pages'

/** A notebook as a team keeps it: pages that refer to each other, tasks in the texts, and a day of its diary. */
export default defineSample(({ act, translate, day, database, people, user }) => {
  const workspace = act(
    'CREATE_WORKSPACE',
    {},
    { name: translate(name), resourceType: 'notebook', ownerAppType: 'quillbrook' },
  )
  const workspaceId = workspace.id
  for (const colleague of ['jonas', 'amira', 'tomasz'] as const)
    act(
      'CREATE_WORKSPACE_ACCESS',
      { workspaceId },
      { uuid: createUUID(), userUUID: readAccount(database, people[colleague])?.uuid, roleId: 'workspaceUser' },
    )
  const lists = readListsIn(database, workspaceId)
  const [notesId, tasksId] = ['notesList', 'taskList'].map(
    type => lists.find(({ resourceType }) => resourceType === type)?.id,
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
        [`${title?.uuid}_text`]: translate(task.title),
        ...(task.isDone && { [`${stage?.uuid}_categories`]: [done?.id] }),
      })),
    },
  )

  const titleOfDay = new Intl.DateTimeFormat(localeIn(user.settings?.language), { dateStyle: 'long', timeZone: 'UTC' })
  const made = Object.entries(pages).map(([key, { title, blocks }]) => {
    const date = typeof title === 'string' ? undefined : day(-title.daysAgo)
    const name = typeof title === 'string' ? translate(title) : titleOfDay.format(Date.parse(date as string))
    return { key, uuid: createUUID(), date, title: name, blocks }
  })
  const references = Object.fromEntries(
    made.map(({ key, title }) => [
      key,
      key === 'print' ? getDefaultSyntaxForPageReference(title) : getSyntaxForPageReferenceWithoutHashtag(title),
    ]),
  )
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
    const texts = blocks.map(([, content]) =>
      typeof content === 'string'
        ? translate(content, references)
        : getSyntaxForTaskReference(uuidOfTask.get(content.task) ?? ''),
    )
    const { values } = planTexts(texts, {
      keys,
      createUUID,
      findPageByTitle: wanted => made.find(page => isSameTitle(page.title, wanted)),
      findTaskTitle: () => undefined,
    })
    const subentryWrappers = blocks.map(([depth], index) => ({
      targetDepth: 1 + depth,
      entry: { uuid: createUUID(), ...values[index], [keys.connected]: true },
    }))
    const listElementUuid = elements.subentriesElement?.uuid as string
    act('CREATE_SUBENTRIES_BULK', { listId: notesId, uuid }, { subentryWrappers, listElementUuid })
  }
  return undefined
})
