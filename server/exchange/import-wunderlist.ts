/**
 * The lists of a Wunderlist export file as lists of tasks. What a task lacks, or holds in an unknown form, stays empty.
 */
import { isPlainObject } from 'es-toolkit'
import { exchangeLimits } from '#contract/list-exchange'
import type { User } from '#contract/users'
import { isUuid } from '#contract/values'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { translatorFor } from '../texts'
import { countTasks, type ImportedTask } from './imported-tasks'
import { readDue } from './services/dates'

type Input = Record<string, unknown>
const recordsOf = (value: unknown): Input[] => (Array.isArray(value) ? value.filter(isPlainObject) : [])
const textOf = (record: unknown, key: string): string => {
  const value = (record as Input | null | undefined)?.[key]
  return typeof value === 'string' ? value.trim() : ''
}

function readTask(task: Input): ImportedTask {
  // Their authors have no accounts here, so comments stand under the notes.
  const comments = recordsOf(task.comments).map(comment =>
    [textOf(comment.author, 'name'), textOf(comment, 'text')].filter(Boolean).join(': '),
  )
  return {
    title: textOf(task, 'title'),
    isDone: task.completed === true,
    due: readDue(textOf(task, 'dueDate').slice(0, 'YYYY-MM-DD'.length)),
    notes: [...recordsOf(task.notes).map(note => textOf(note, 'content')), ...comments].filter(Boolean).join('\n\n'),
  }
}

export function readWunderlist(file: readonly unknown[], user: User) {
  const translate = translatorFor(user)
  if (!file.length || !file.every(list => Array.isArray((list as Input | null)?.tasks))) {
    throw new TavrikError('API_VALIDATION_FAILED', 'wunderlistData is no list of lists with tasks')
  }
  const lists = recordsOf(file).map(list => ({
    uuid: isUuid(list.uuid) ? (list.uuid as string) : createUUID(),
    name:
      list.directoryPath === 'inbox'
        ? translate('FIRST_LISTS.INBOX')
        : textOf(list, 'title') || translate('FIRST_LISTS.IMPORTED'),
    folder: {
      path: textOf(list.folder, 'directoryPath'),
      name: textOf(list.folder, 'title') || translate('FIRST_LISTS.IMPORTED_FOLDER'),
    },
    tasks: recordsOf(list.tasks).map(task => ({ ...readTask(task), subtasks: recordsOf(task.subtasks).map(readTask) })),
  }))
  const count = countTasks(lists.flatMap(({ tasks }) => tasks))
  if (lists.length > exchangeLimits.lists || count > exchangeLimits.rows)
    throw new TavrikError('BAD_REQUEST', 'Too much', translate('EXCHANGE.TOO_MANY_TASKS', exchangeLimits))
  return lists
}
