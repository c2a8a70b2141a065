/** Microsoft To Do, over Microsoft Graph. Its folders are lists here, and the steps of a task subtasks. */
import type { MSTodoGroup } from '#contract/list-exchange'
import { exchangeLimits } from '#contract/list-exchange'
import { translatorFor } from '../../texts'
import type { ImportedTask, ImportedTasks } from '../imported-tasks'
import { openService, type ServiceContext } from './ask-service'
import { readDayOf } from './dates'
import { importServices, requireService } from './settings'

interface Folder {
  id: string
  displayName: string
  isOwner?: boolean
}
interface Task {
  title: string
  status: string
  body?: { content?: string; contentType?: string }
  dueDateTime?: { dateTime: string; timeZone: string } | null
  createdDateTime?: string
  categories?: string[]
  checklistItems?: { displayName: string; isChecked: boolean }[]
}
interface Page<T> {
  value: T[]
  '@odata.nextLink'?: string
}

/** It writes moments in UTC, to seven places and without saying so. */
const toMoment = ({ dateTime }: { dateTime: string }) => dateTime.replace(/(\.\d{1,3})\d*$/, '$1').replace(/Z?$/, 'Z')

function readNotes({ content = '', contentType }: Task['body'] = {}): Pick<ImportedTask, 'notes' | 'notesType'> {
  if (contentType !== 'html') return { notes: content.trim() }
  const from = content.search(/<body[\s>]/i)
  const to = content.toLowerCase().lastIndexOf('</body>')
  const html = (from < 0 || to < from ? content : content.slice(content.indexOf('>', from) + 1, to)).trim()
  return html.replace(/<[^<>]*>|&nbsp;|\s/g, '') ? { notes: html, notesType: 'html' } : {}
}

export function openMicrosoftToDo(asking: ServiceContext, token: string) {
  const { address } = requireService(importServices(asking.runtime).mstodo, 'Microsoft To Do')
  const ask = openService(asking, {
    name: 'Microsoft To Do',
    address: `${address}/v1.0`,
    headers: { authorization: `Bearer ${token}` },
  })

  async function readAll<T>(path: string): Promise<T[]> {
    const all: T[] = []
    let next: string | undefined = path
    while (next && all.length <= exchangeLimits.rows) {
      const page: Page<T> = await ask(next)
      all.push(...page.value)
      next = page['@odata.nextLink']
    }
    return all
  }

  return {
    /** Their own folders, and those that others share with them. */
    async readGroups(): Promise<MSTodoGroup[]> {
      const translate = translatorFor(asking.user)
      // The plain list of folders leaves some out.
      const folders = await readAll<Folder>('/me/todo/lists/delta')
      const groupOf = (id: string, name: string, isOwn: boolean) => ({
        id,
        name,
        folders: folders
          .filter(({ isOwner = true }) => isOwner === isOwn)
          .map(({ id, displayName }) => ({ id, name: displayName })),
      })
      return [
        groupOf('own', 'Microsoft To Do', true),
        groupOf('shared', translate('FIRST_LISTS.SHARED'), false),
      ].filter(({ folders }) => folders.length)
    },
    readFolder: (id: string) => ask<Folder>(`/me/todo/lists/${id}`),
    async readTasks(id: string, { includeCompletedTasks = false }): Promise<ImportedTasks> {
      const tasks = await readAll<Task>(`/me/todo/lists/${id}/tasks?$expand=checklistItems&$top=100`)
      const wanted = tasks.filter(({ status }) => includeCompletedTasks || status !== 'completed')
      const labels = new Set(wanted.flatMap(({ categories = [] }) => categories))
      return {
        labels: [...labels].map(name => ({ name })),
        tasks: wanted.map(task => ({
          title: task.title,
          ...readNotes(task.body),
          due: readDayOf(task.dueDateTime && toMoment(task.dueDateTime), asking.user),
          isDone: task.status === 'completed',
          labels: task.categories,
          created_at: task.createdDateTime,
          subtasks: task.checklistItems?.map(({ displayName, isChecked }) => ({
            title: displayName,
            isDone: isChecked,
          })),
        })),
      }
    },
  }
}
