/** Asana's projects as lists: sections become stages. */
import { chunk } from 'es-toolkit'
import { exchangeLimits } from '#contract/list-exchange'
import type { ImportedTask, ImportedTasks } from '../imported-tasks'
import { openService, type ServiceContext } from './ask-service'
import { readDue } from './dates'
import { importServices, requireService } from './settings'

interface Task {
  gid: string
  name: string
  notes?: string
  completed: boolean
  created_at?: string
  due_on?: string | null
  due_at?: string | null
  start_on?: string | null
  start_at?: string | null
  num_subtasks?: number
  tags?: { name: string }[]
  assignee?: { name?: string; email?: string } | null
  memberships?: { project?: { gid: string }; section?: { name: string } }[]
}
interface Page<T> {
  data: T[]
  next_page?: { offset: string } | null
}

const taskFields = [
  'name,notes,completed,created_at,due_on,due_at,start_on,start_at,num_subtasks',
  'tags.name,assignee.name,assignee.email,memberships.project.gid,memberships.section.name',
].join()
/** Tasks whose subtasks are asked for side by side. */
const askedAtOnce = 5
/** Deeper ones are left out. */
const maxDepth = 5
/** Projects begin with a section that nobody has named. */
const isNamed = ({ name }: { name: string }) => !/^(\(no section\)|untitled section)$/i.test(name.trim())

export function openAsana(asking: ServiceContext, token: string) {
  const { address } = requireService(importServices(asking.runtime).asana, 'Asana')
  const ask = openService(asking, {
    name: 'Asana',
    address: `${address}/api/1.0`,
    headers: { authorization: `Bearer ${token}` },
  })

  async function readAll<T>(path: string, query: Record<string, string>): Promise<T[]> {
    const all: T[] = []
    let offset: string | undefined
    do {
      const page = await ask<Page<T>>(path, { ...query, limit: 100, ...(offset && { offset }) })
      all.push(...page.data)
      offset = page.next_page?.offset
    } while (offset && all.length <= exchangeLimits.rows)
    return all
  }

  async function toTask(task: Task, projectId: string, depth: number): Promise<ImportedTask> {
    const { tags = [], assignee, memberships = [] } = task
    const person = assignee?.email ?? assignee?.name
    const hasSubtasks = depth < maxDepth && (task.num_subtasks ?? 0) > 0
    return {
      title: task.name,
      notes: task.notes,
      due: task.due_at ? readDue(task.due_at, task.start_at) : readDue(task.due_on, task.start_on),
      isDone: task.completed,
      stage: memberships.find(({ project }) => project?.gid === projectId)?.section?.name,
      labels: tags.map(({ name }) => name),
      people: person ? [person] : [],
      created_at: task.created_at,
      subtasks: hasSubtasks
        ? await toTasks(await readAll(`/tasks/${task.gid}/subtasks`, { opt_fields: taskFields }), projectId, depth + 1)
        : [],
    }
  }
  async function toTasks(tasks: readonly Task[], projectId: string, depth = 0): Promise<ImportedTask[]> {
    const all: ImportedTask[] = []
    for (const some of chunk(tasks, askedAtOnce))
      all.push(...(await Promise.all(some.map(task => toTask(task, projectId, depth)))))
    return all
  }

  return {
    readProject: async (id: string) =>
      (await ask<{ data: { name: string } }>(`/projects/${id}`, { opt_fields: 'name' })).data,
    async readTasks(id: string): Promise<ImportedTasks> {
      const sections = await readAll<{ name: string }>(`/projects/${id}/sections`, { opt_fields: 'name' })
      const tasks = await toTasks(await readAll('/tasks', { project: id, opt_fields: taskFields }), id)
      const labels = new Set(tasks.flatMap(({ labels = [] }) => labels))
      return {
        stages: sections.filter(isNamed).map(({ name }) => name),
        labels: [...labels].map(name => ({ name })),
        tasks,
      }
    },
  }
}
