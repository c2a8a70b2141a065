/** What the home screens of the apps for notebooks and for recruiting say of a workspace. */
import { sortBy } from 'es-toolkit'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { CountedList, CountedValue, NotebookStatistics } from '#contract/global-entries'
import type { Category, List, ListElement } from '#contract/lists'
import type { ElementResourceRole } from '../constants/data-model/resources'
import { isElementSubpages } from '../elements/elements'
import { getTaskData, isDoneAmong } from '../tasks/tasks'
import { typeNameOf } from './numbers'
import { findEntries, type ReadableList } from './readable-list'

export function findLatest<T extends { updated_at?: string }>(...groups: Iterable<T>[]): T | undefined {
  let latest: T | undefined
  for (const group of groups)
    for (const record of group) if ((record.updated_at ?? '') > (latest?.updated_at ?? '')) latest = record
  return latest
}

const previewedPages = 15

/** Without a field for subpages every page lies at the top. */
export function describeNotebook(
  notes: ReadableList,
  tasks: ReadableList,
): Pick<NotebookStatistics, 'numberOfPages' | 'pagesPreview' | 'numberOfTasks' | 'numberOfDoneTasks'> {
  const subpages = notes.elements.find(isElementSubpages)?.uuid
  const pages = findEntries(notes)
    .slice()
    .filter(page => !page[`${subpages}_parents`]?.length)
  const allTasks = findEntries(tasks).slice()
  const taskData = getTaskData({ list: { resourceType: 'taskList' }, listElements: tasks.elements })
  return {
    numberOfPages: pages.length,
    pagesPreview: sortBy(pages, [page => page[`${subpages}_path`] ?? ''])
      .slice(0, previewedPages)
      .map(({ displayString }) => displayString)
      .join('\n'),
    numberOfTasks: allTasks.length,
    numberOfDoneTasks: taskData ? allTasks.filter(task => isDoneAmong(task, taskData)).length : 0,
  }
}

/** The fields whose values are counted, by the kind of list. */
export const tellingRoles: Readonly<Record<string, readonly ElementResourceRole[]>> = {
  applications: ['applicationReasonsForRejection', 'applicationSource', 'applicationStages', 'applicationAssignments'],
  jobs: ['jobStages', 'jobLanguages', 'jobAssignments'],
  candidates: ['candidateSkills', 'candidateLanguages', 'candidatePreferredLocation'],
}

function readValues(entry: ListEntry, element: ListElement): Omit<CountedValue, 'count'>[] {
  const { uuid } = element
  const type = typeNameOf(element)
  if (type === 'Categories')
    return ((entry[`${uuid}_categories_sort`] ?? []) as Category[]).map(({ id = null, name }) => ({ id, name }))
  if (type === 'Persons')
    return ((entry[`${uuid}_persons_sort`] ?? []) as PublicUser[]).map(({ id, displayname }) => ({
      id,
      name: displayname,
    }))
  const text = entry[`${uuid}_text`] || null
  return type === 'Textfield' ? [{ id: text, name: text }] : []
}

/** Entries without a text count together, under the empty one. */
export function countValues(list: ReadableList, { id, shortId, name, resourceType }: List): CountedList {
  const entries = findEntries(list).slice()
  const elements = (tellingRoles[resourceType] ?? []).flatMap(
    role => list.elements.findLast(({ resourceRole }) => resourceRole === role) ?? [],
  )
  const perElement = elements.map(element => {
    // In a map, since people's texts are the keys.
    const counted = new Map<string, CountedValue>()
    for (const value of entries.flatMap(entry => readValues(entry, element))) {
      const key = String(value.id ?? '')
      counted.set(key, { ...value, count: (counted.get(key)?.count ?? 0) + 1 })
    }
    return [element.id, { id: element.id, name: element.name, perValue: Object.fromEntries(counted) }]
  })
  return { id, shortId, name, count: entries.length, perElement: Object.fromEntries(perElement) }
}
