/** The fields with which a new list begins, in the language of whoever makes it. Their roles let the apps find them. */
import type { PayloadOf } from '#contract/define'
import type { ListResourceType } from '#shared/constants/data-model/resources'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { categoryColors } from '#shared/formats/colors'
import { type ConvertibleRole, typesByRole } from '#shared/lists/element-schema'

const english = {
  title: 'Title',
  stage: 'Status',
  todo: 'To do',
  doing: 'In progress',
  done: 'Done',
  assignments: 'Assigned to',
  dueDate: 'Due',
  notes: 'Notes',
  tags: 'Labels',
  files: 'Files',
  subtasks: 'Subtasks',
  dependencies: 'Waits for',
  workload: 'Workload',
  Created_at: 'Created',
  Created_by: 'Created by',
  Updated_at: 'Changed',
  Updated_by: 'Changed by',
  Deprecated_at: 'Archived',
  Deprecated_by: 'Archived by',
}
const german: typeof english = {
  title: 'Titel',
  stage: 'Status',
  todo: 'Offen',
  doing: 'In Arbeit',
  done: 'Erledigt',
  assignments: 'Zuständig',
  dueDate: 'Fällig',
  notes: 'Notizen',
  tags: 'Labels',
  files: 'Dateien',
  subtasks: 'Teilaufgaben',
  dependencies: 'Wartet auf',
  workload: 'Aufwand',
  Created_at: 'Erstellt',
  Created_by: 'Erstellt von',
  Updated_at: 'Geändert',
  Updated_by: 'Geändert von',
  Deprecated_at: 'Archiviert',
  Deprecated_by: 'Archiviert von',
}

const colorOf = (use: 'taskAddonTodoColor' | 'taskAddonInProgressColor' | 'taskAddonDoneColor') =>
  categoryColors.find(color => color[use])?.colorHex

const ofTasks: readonly ConvertibleRole[] = [
  'title',
  'stage',
  'assignments',
  'dueDate',
  'tags',
  'notes',
  'files',
  'subtasks',
  'dependencies',
]
const ofOthers: readonly ConvertibleRole[] = ['title', 'notes']
const rolesByKind: { readonly [Kind in ListResourceType]?: readonly ConvertibleRole[] } = {
  taskList: ofTasks,
  project: [...ofTasks, 'workload'],
  notesList: ['title', 'files'],
}
/** What the server notes of every entry. Views hide these until somebody shows them. */
const systemTypes = [
  ...(['Created_at', 'Created_by', 'Updated_at'] as const),
  ...(['Updated_by', 'Deprecated_at', 'Deprecated_by'] as const),
]

const textsIn = (language: string | undefined) => (language === 'de' ? german : english)

/** In hours, for planning what fits into people's days. */
export const workloadElement = (language: string | undefined): PayloadOf<'CREATE_LIST_ELEMENT'> => ({
  name: textsIn(language).workload,
  elementcategory: elementcategoriesByName.Number.id,
  resourceRole: 'workload',
})

export function firstElements(kind: string, language: string | undefined): PayloadOf<'CREATE_LIST_ELEMENT'>[] {
  const texts = textsIn(language)
  const stages = [
    { name: texts.todo, colorHex: colorOf('taskAddonTodoColor'), resourceRole: 'todo' },
    { name: texts.doing, colorHex: colorOf('taskAddonInProgressColor') },
    { name: texts.done, colorHex: colorOf('taskAddonDoneColor'), resourceRole: 'done' },
  ]
  const own = (rolesByKind[kind as ListResourceType] ?? ofOthers).map(role => ({
    name: texts[role],
    elementcategory: elementcategoriesByName[typesByRole[role]].id,
    resourceRole: role,
    ...(role === 'stage' && { elementData: { predefinedCategories: stages, multiple: false } }),
    ...(role === 'notes' && { businessData: { textType: 'html' } }),
  }))
  const system = systemTypes.map(type => ({ name: texts[type], elementcategory: elementcategoriesByName[type].id }))
  return [...own, ...system]
}
