/**
 * The lists of a Wunderlist export file as lists of tasks. What a task lacks, or holds in an unknown form, stays empty.
 */
import { isPlainObject } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import { exchangeLimits } from '#contract/list-exchange'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { isElementDueDate, isElementNotes, isElementTitle } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { getTaskData, type TaskData } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { readElements } from '../elements/elements'
import { readDate } from '../elements/read-date'
import type { Act, Database } from '../runtime'
import { wordsFor } from './notation'

type Given = Record<string, unknown>
const recordsOf = (value: unknown): Given[] => (Array.isArray(value) ? value.filter(isPlainObject) : [])
const textOf = (record: unknown, key: string): string => {
  const value = (record as Given | null | undefined)?.[key]
  return typeof value === 'string' ? value.trim() : ''
}

function readTask(task: Given) {
  // Their authors have no accounts here, so comments stand under the notes.
  const comments = recordsOf(task.comments).map(comment =>
    [textOf(comment.author, 'name'), textOf(comment, 'text')].filter(Boolean).join(': '),
  )
  return {
    title: textOf(task, 'title'),
    isDone: task.completed === true,
    due: readDate(textOf(task, 'dueDate').slice(0, 'YYYY-MM-DD'.length), {}, 'UTC')?.date,
    notes: [...recordsOf(task.notes).map(note => textOf(note, 'content')), ...comments].filter(Boolean).join('\n\n'),
  }
}

export function readWunderlist(file: readonly unknown[], user: User) {
  const words = wordsFor(user)
  if (!file.length || !file.every(list => Array.isArray((list as Given | null)?.tasks))) {
    throw new TavrikError('API_VALIDATION_FAILED', 'wunderlistData is no list of lists with tasks')
  }
  const lists = recordsOf(file).map(list => ({
    name: list.directoryPath === 'inbox' ? words.inbox : textOf(list, 'title') || words.importedList,
    folder: { path: textOf(list.folder, 'directoryPath'), name: textOf(list.folder, 'title') || words.importedLists },
    tasks: recordsOf(list.tasks).map(task => ({ ...readTask(task), subtasks: recordsOf(task.subtasks).map(readTask) })),
  }))
  const count = lists.flatMap(({ tasks }) => tasks).reduce((sum, { subtasks }) => sum + 1 + subtasks.length, 0)
  if (lists.length > exchangeLimits.lists || count > exchangeLimits.rows)
    throw new TavrikError('BAD_REQUEST', 'Too much', words.tooManyTasks(exchangeLimits))
  return lists
}

export function importTasks(
  database: Database,
  act: Act,
  workspaceId: number,
  { name, tasks }: ReturnType<typeof readWunderlist>[number],
): List {
  const list = act('CREATE_LIST', {}, { name, workspaceId, resourceType: 'taskList' })
  const listId = list.id as number
  const listElements = readElements(database, listId)
  const { listElementKey, todo, done } = getTaskData({ list, listElements }) as TaskData
  const [title, due, notes] = [isElementTitle, isElementDueDate, isElementNotes].map(
    hasRole => listElements.find(hasRole)?.uuid,
  )
  const listElementUuid = listElements.find(element => typeNameOf(element) === 'Subentries')?.uuid as string
  const toEntry = (task: ReturnType<typeof readTask>) =>
    ({
      uuid: createUUID(),
      [`${title}_text`]: task.title,
      [listElementKey]: [(task.isDone ? done : todo)?.id],
      [`${due}_date`]: task.due ?? null,
      ...(task.notes && { [`${notes}_text`]: task.notes, [`${notes}_textType`]: 'plain' }),
    }) as NewEntry
  const parents = tasks.length ? act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: tasks.map(toEntry) }) : []
  for (const [place, { uuid, sortOrder }] of parents.entries()) {
    for (const subtask of tasks[place]?.subtasks ?? [])
      act('CREATE_SUBENTRY', { listId, uuid }, { listElementUuid, subentry: { ...toEntry(subtask), sortOrder } })
  }
  return list
}
