/** Tasks as they come from elsewhere, in one form for every source, and the list that they become. */
import { groupBy, sumBy, uniqBy } from 'es-toolkit'
import type { Checklist, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { typeNameOf } from '#shared/entries/rules'
import type { FindPeople } from '#shared/exchange/people'
import { getColorForNewCategory } from '#shared/formats/colors'
import { getTaskData, type TaskData } from '#shared/tasks/tasks'
import { foldName } from '#shared/text/fold-name'
import { createUUID } from '#shared/utils/random'
import { addFirstElements, type FirstCategory } from '../lists/add-first-elements'
import { firstElements } from '../lists/first-elements'
import type { WriteContext } from '../rights/rights'

export interface ImportedTask {
  title: string
  notes?: string
  /** Without it the notes are plain text. */
  notesType?: 'html' | 'markdown'
  due?: ImportedDate
  /** The column or section in which it stands, by its name. */
  stage?: string
  isDone: boolean
  labels?: readonly string[]
  /** By full name or address. Only those who see the new list are assigned. */
  people?: readonly string[]
  checklists?: readonly Omit<Checklist, 'uuid'>[]
  subtasks?: readonly ImportedTask[]
  created_at?: string
}
/** In the form that entries hold. */
export interface ImportedDate {
  date: string
  endDate?: string
  hasTime: boolean
}
export interface ImportedTasks {
  /** The names of the columns or sections. Without any, tasks are to do or done. */
  stages?: readonly string[]
  labels?: readonly { name: string; colorHex?: string }[]
  tasks: readonly ImportedTask[]
}

export const countTasks = (tasks: readonly ImportedTask[]): number =>
  tasks.length + sumBy(tasks, ({ subtasks = [] }) => countTasks(subtasks))

const doneNames = /^\W*(done|finished|completed?|closed|erledigt|fertig|abgeschlossen)\b/iu

/** One of them has to mean done, and another one that there is something to do. */
export function nameStages(names: readonly string[], usual: readonly FirstCategory[]): FirstCategory[] | undefined {
  const given = uniqBy(
    names.map(name => name.trim()).filter(name => name !== ''),
    foldName,
  )
  if (!given.length) return undefined
  const doneName = given.findLast(name => doneNames.test(name))
  const [todo, done] = ['todo', 'done'].map(role => usual.find(({ resourceRole }) => resourceRole === role))
  const open = given.filter(name => name !== doneName)
  const stages = open.map((name, place): FirstCategory => {
    const { colorHex } = (place === 0 ? todo : undefined) ?? getColorForNewCategory(place * 3)
    return { name, colorHex, ...(place === 0 && { resourceRole: 'todo' }) }
  })
  const last = doneName && done ? { ...done, name: doneName } : done
  return [...(open.length || !todo ? stages : [todo]), ...(last ? [last] : [])]
}

/** The fields of the new list, with what its tasks need in them. */
export function addFieldsFor(
  writing: WriteContext,
  list: List,
  user: User,
  { stages = [], labels = [] }: ImportedTasks,
) {
  const language = user.settings?.language
  const stage = firstElements(list.resourceType, language).find(({ resourceRole }) => resourceRole === 'stage')
  const usual = ((stage?.elementData as ListElement['elementData'])?.predefinedCategories ?? []) as FirstCategory[]
  const tags = uniqBy(labels, ({ name }) => foldName(name)).map(({ name, colorHex }, place) => ({
    name,
    colorHex: colorHex ?? getColorForNewCategory(place * 3).colorHex,
  }))
  return addFirstElements(writing, list, language, { stage: nameStages(stages, usual), tags })
}

/** What makes entries of tasks. `findPeople` knows those who will see the list. */
export function makeEntryWriter(list: List, listElements: readonly ListElement[], findPeople?: FindPeople) {
  const byRole = groupBy(listElements, ({ resourceRole }) => resourceRole ?? '')
  const uuidOf = (role: string) => byRole[role]?.[0]?.uuid
  const idsByName = (role: string) =>
    new Map(byRole[role]?.[0]?.elementData?.predefinedCategories?.map(({ name, id }) => [foldName(name), id]))
  const stages = idsByName('stage')
  const tags = idsByName('tags')
  const { listElementKey, todo, done } = getTaskData({ list, listElements }) as TaskData

  const findStage = ({ isDone, stage = '' }: ImportedTask) =>
    isDone ? done?.id : (stages.get(foldName(stage)) ?? todo?.id)
  /** What is still to do below a task stands where that does, unless that is done. */
  const beside = (task: ImportedTask, parent: ImportedTask): ImportedTask =>
    task.stage || findStage(parent) === done?.id ? task : { ...task, stage: parent.stage }
  function toEntry(task: ImportedTask): NewEntry & { uuid: string } {
    const { title, notes, notesType = 'plain', due, labels = [], people = [], checklists = [], created_at } = task
    const tagIds = labels.flatMap(label => tags.get(foldName(label)) ?? [])
    const personIds = people.flatMap(person => findPeople?.(person) ?? [])
    return {
      uuid: createUUID(),
      ...(Date.parse(created_at ?? '') && { created_at: new Date(created_at as string).toISOString() }),
      [`${uuidOf('title')}_text`]: title,
      [listElementKey]: [findStage(task)],
      ...(due && Object.fromEntries(Object.entries(due).map(([key, value]) => [`${uuidOf('dueDate')}_${key}`, value]))),
      ...(notes && { [`${uuidOf('notes')}_text`]: notes, [`${uuidOf('notes')}_textType`]: notesType }),
      ...(tagIds.length && { [`${uuidOf('tags')}_categories`]: tagIds }),
      ...(personIds.length && { [`${uuidOf('assignments')}_persons`]: personIds }),
      ...(checklists.length && { checklists: checklists.map(checklist => ({ uuid: createUUID(), ...checklist })) }),
    } as NewEntry & { uuid: string }
  }
  /** What lies below a task, each with how deep it lies in the whole tree, in the order in which people read them. */
  const flatten = (parent: ImportedTask, depth = 1): { entry: NewEntry; targetDepth: number }[] =>
    (parent.subtasks ?? []).flatMap(subtask => {
      const task = beside(subtask, parent)
      return [{ entry: toEntry(task), targetDepth: depth }, ...flatten(task, depth + 1)]
    })
  return {
    toEntry,
    flatten,
    subtasksElementUuid: listElements.find(element => typeNameOf(element) === 'Subentries')?.uuid as string,
  }
}
