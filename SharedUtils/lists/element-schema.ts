/** Which fields a kind of list needs, and the parts that their categories play. */
import type { CategoryResourceRole, ListResourceType } from '../constants/data-model/resources'
import type { FieldTypeName } from '../elements/element-categories'
import { categoryColors } from '../formats/colors'

/** The parts that a field keeps when its list becomes one of another kind. */
export const typesByRole = {
  title: 'Textfield',
  stage: 'Categories',
  assignments: 'Persons',
  dueDate: 'Date',
  notes: 'Textfield',
  tags: 'Categories',
  files: 'Files',
  subtasks: 'Subentries',
  dependencies: 'Dependencies',
  workload: 'Number',
} as const satisfies Record<string, FieldTypeName>
export type ConvertibleRole = keyof typeof typesByRole

export interface ElementSchema {
  resourceRole: ConvertibleRole
  elementcategory: FieldTypeName
  translateId: `ELEMENT_ROLES.${Uppercase<ConvertibleRole>}`
  optional: boolean
}
export interface CategorySchema {
  resourceRole: CategoryResourceRole
  translateId: `NEW_LIST_TEMPLATE.STAGE_CATEGORIES.${Uppercase<CategoryResourceRole>}`
  colorHex: string
}

const ofTasks: readonly ConvertibleRole[] = [
  ...(['title', 'stage', 'assignments', 'dueDate', 'tags', 'notes', 'files'] as const),
  ...(['subtasks', 'dependencies', 'workload'] as const),
]
const rolesByKind: { readonly [Kind in ListResourceType]?: readonly ConvertibleRole[] } = {
  taskList: ofTasks,
  project: ofTasks,
  database: ['title', 'notes'],
}
const required: ReadonlySet<ConvertibleRole> = new Set(['title', 'stage'])

export const getElementSchemaForList = ({ resourceType }: { resourceType: string }): readonly ElementSchema[] =>
  (rolesByKind[resourceType as ListResourceType] ?? []).map(resourceRole => ({
    resourceRole,
    elementcategory: typesByRole[resourceRole],
    translateId: `ELEMENT_ROLES.${resourceRole.toUpperCase() as Uppercase<ConvertibleRole>}`,
    optional: !required.has(resourceRole),
  }))

const colorOf = (use: 'taskAddonTodoColor' | 'taskAddonDoneColor') =>
  categoryColors.find(color => color[use])?.colorHex ?? ''

/** Absent where the categories of a field play no parts. */
export const getCategorySchemaForElement = ({
  resourceRole,
}: {
  resourceRole: string
}): readonly CategorySchema[] | undefined =>
  resourceRole === 'stage'
    ? [
        {
          resourceRole: 'todo',
          translateId: 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.TODO',
          colorHex: colorOf('taskAddonTodoColor'),
        },
        {
          resourceRole: 'done',
          translateId: 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE',
          colorHex: colorOf('taskAddonDoneColor'),
        },
      ]
    : undefined
