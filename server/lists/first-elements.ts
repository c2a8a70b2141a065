/** The fields with which a new list begins, in the language of whoever makes it. Their roles let the apps find them. */
import type { PayloadOf } from '#contract/define'
import type { ListResourceType } from '#shared/constants/data-model/resources'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { categoryColors } from '#shared/formats/colors'
import { type ConvertibleRole, typesByRole } from '#shared/lists/element-schema'
import { type TextKey, translatorIn } from '../texts'

const names = {
  title: 'FIRST_FIELDS.TITLE',
  stage: 'FIRST_FIELDS.STAGE',
  assignments: 'FIRST_FIELDS.ASSIGNMENTS',
  dueDate: 'FIRST_FIELDS.DUE_DATE',
  notes: 'FIRST_FIELDS.NOTES',
  tags: 'FIRST_FIELDS.TAGS',
  files: 'FIRST_FIELDS.FILES',
  subtasks: 'FIRST_FIELDS.SUBTASKS',
  dependencies: 'FIRST_FIELDS.DEPENDENCIES',
  workload: 'FIRST_FIELDS.WORKLOAD',
} as const satisfies Record<ConvertibleRole, TextKey>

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
const systemFields = [
  ['Created_at', 'FIRST_FIELDS.CREATED_AT'],
  ['Created_by', 'FIRST_FIELDS.CREATED_BY'],
  ['Updated_at', 'FIRST_FIELDS.UPDATED_AT'],
  ['Updated_by', 'FIRST_FIELDS.UPDATED_BY'],
  ['Deprecated_at', 'FIRST_FIELDS.DEPRECATED_AT'],
  ['Deprecated_by', 'FIRST_FIELDS.DEPRECATED_BY'],
] as const

/** In hours, for planning what fits into people's days. */
export const workloadElement = (language: string | undefined): PayloadOf<'CREATE_LIST_ELEMENT'> => ({
  name: translatorIn(language)(names.workload),
  elementcategory: elementcategoriesByName.Number.id,
  resourceRole: 'workload',
})

export const systemElements = (language: string | undefined): PayloadOf<'CREATE_LIST_ELEMENT'>[] =>
  systemFields.map(([type, name]) => ({
    name: translatorIn(language)(name),
    elementcategory: elementcategoriesByName[type].id,
  }))

export function firstElements(kind: string, language: string | undefined): PayloadOf<'CREATE_LIST_ELEMENT'>[] {
  const translate = translatorIn(language)
  const stages = [
    { name: translate('FIRST_FIELDS.TODO'), colorHex: colorOf('taskAddonTodoColor'), resourceRole: 'todo' },
    { name: translate('FIRST_FIELDS.DOING'), colorHex: colorOf('taskAddonInProgressColor') },
    { name: translate('FIRST_FIELDS.DONE'), colorHex: colorOf('taskAddonDoneColor'), resourceRole: 'done' },
  ]
  const own = (rolesByKind[kind as ListResourceType] ?? ofOthers).map(role => ({
    name: translate(names[role]),
    elementcategory: elementcategoriesByName[typesByRole[role]].id,
    resourceRole: role,
    ...(role === 'stage' && { elementData: { predefinedCategories: stages, multiple: false } }),
    ...(role === 'notes' && { businessData: { textType: 'html' } }),
  }))
  return [...own, ...systemElements(language)]
}
