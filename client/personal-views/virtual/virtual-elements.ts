/**
 * Views over many lists can't name fields and categories by their ids, since each list has others. They name virtual
 * ones, by keys: "role:dueDate" stands for the due date of every list, "name:Urgent" for every category of that name.
 */
import { groupBy, maxBy, sortBy, uniq } from 'es-toolkit'
import { getLanguage, text } from '#client/core'
import type { CategoryOfList } from '#contract/global-entries'
import type { Category, ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import type { CategoryResourceRole } from '#shared/constants/data-model/resources'
import { elementcategoriesByName, type FieldTypeId } from '#shared/elements/element-categories'
import {
  type FilterNode,
  type FilterTerm,
  type FilterTree,
  isFilterEmpty,
  mapFilterTerms,
} from '#shared/filters/filter-tree'
import { type ConvertibleRole, getCategorySchemaForElement, typesByRole } from '#shared/lists/element-schema'
import { namesOfDoing } from '#shared/lists/stage-names'
import { normalizeVirtualCategoryKey, normalizeVirtualElementKey } from '#shared/views/former-keys'

export interface VirtualCategory {
  key: string
  /** The key, so that what shows the categories of a list can show these. */
  uuid: string
  resourceRole?: CategoryResourceRole
  name: string
  colorHex: string
  /** Which have such a category. */
  listIds: readonly number[]
  sortOrder: number
}

export interface VirtualElement {
  key: string
  uuid: string
  resourceRole: ConvertibleRole
  name: string
  elementcategory: FieldTypeId
  isPrimary: boolean
  elementData?: { predefinedCategories: VirtualCategory[]; multiple: boolean }
}

const keyOfName = (name: string) => `name:${name}`
const isDoing = (name: string) => Object.values(namesOfDoing).includes(name)
/** Colleagues with different languages have the same stages, as long as nobody has given them names. */
const keyOfStage = ({ resourceRole, name }: Pick<Category, 'resourceRole' | 'name'>): string =>
  resourceRole ? `role:${resourceRole}` : keyOfName(isDoing(name) ? (namesOfDoing.en as string) : name)
const add = (category: VirtualCategory, { listId, sortOrder = 0 }: CategoryOfList): VirtualCategory => ({
  ...category,
  listIds: uniq([...category.listIds, listId]),
  sortOrder: Math.max(category.sortOrder, sortOrder),
})

/** To do first and done last, whatever the lists call them; the others in the order in which the lists have them. */
export function gatherStages(stages: readonly CategoryOfList[]): VirtualCategory[] {
  const gathered = new Map<string, VirtualCategory>()
  const [todo, done] = (getCategorySchemaForElement({ resourceRole: 'stage' }) ?? []).map(
    ({ resourceRole, translateId, colorHex }, sortOrder): VirtualCategory => {
      const key = `role:${resourceRole}`
      return { key, uuid: key, resourceRole, name: text(translateId), colorHex, listIds: [], sortOrder }
    },
  )
  if (todo) gathered.set(todo.key, todo)
  if (done) gathered.set(done.key, done)
  for (const stage of stages) {
    const { colorHex, sortOrder = 0 } = stage
    const key = keyOfStage(stage)
    const name = (isDoing(stage.name) && namesOfDoing[getLanguage()]) || stage.name
    gathered.set(key, add(gathered.get(key) ?? { key, uuid: key, name, colorHex, listIds: [], sortOrder }, stage))
  }
  const isDone = ({ key }: VirtualCategory) => key === done?.key
  return sortBy([...gathered.values()], [category => Number(isDone(category))])
}

/** Of labels of one name the last in its list gives the colour. */
export function gatherTags(tags: readonly CategoryOfList[]): VirtualCategory[] {
  const gathered = Object.entries(groupBy(tags, ({ name }) => keyOfName(name))).map(([key, same]): VirtualCategory => {
    const { name, colorHex, sortOrder = 0 } = maxBy(same, tag => tag.sortOrder ?? 0) as CategoryOfList
    return { key, uuid: key, name, colorHex, sortOrder, listIds: same.map(({ listId }) => listId) }
  })
  return sortBy(gathered, ['sortOrder'])
}

type Support = 'always' | 'tasks' | 'projects'
const offered: readonly { role: ConvertibleRole; support: Support; name: () => string }[] = [
  { role: 'title', support: 'always', name: () => text('ELEMENT_ROLES.TITLE') },
  { role: 'stage', support: 'tasks', name: () => text('ELEMENT_ROLES.STAGE') },
  { role: 'notes', support: 'tasks', name: () => text('ELEMENT_ROLES.NOTES') },
  { role: 'assignments', support: 'tasks', name: () => text('ELEMENT_ROLES.ASSIGNMENTS') },
  { role: 'dueDate', support: 'tasks', name: () => text('ELEMENT_ROLES.DUEDATE') },
  { role: 'files', support: 'tasks', name: () => text('ELEMENT_ROLES.FILES') },
  { role: 'workload', support: 'tasks', name: () => text('ELEMENT_ROLES.WORKLOAD') },
  { role: 'tags', support: 'tasks', name: () => text('ELEMENT_ROLES.TAGS') },
  { role: 'subtasks', support: 'projects', name: () => text('ELEMENT_ROLES.SUBTASKS') },
  { role: 'dependencies', support: 'projects', name: () => text('ELEMENT_ROLES.DEPENDENCIES') },
]

export interface VirtualElementData {
  stages: readonly VirtualCategory[]
  tags: readonly VirtualCategory[]
  supportsTaskLists: boolean
  supportsProjects: boolean
}

export function makeVirtualElements({
  stages,
  tags,
  supportsTaskLists,
  supportsProjects,
}: VirtualElementData): VirtualElement[] {
  const isSupported = { always: true, tasks: supportsTaskLists || supportsProjects, projects: supportsProjects }
  const categoriesOf: { readonly [Role in ConvertibleRole]?: VirtualElement['elementData'] } = {
    stage: { predefinedCategories: [...stages], multiple: false },
    tags: { predefinedCategories: [...tags], multiple: true },
  }
  return offered
    .filter(({ support }) => isSupported[support])
    .map(({ role, name }) => ({
      key: `role:${role}`,
      uuid: `role:${role}`,
      resourceRole: role,
      name: name(),
      elementcategory: elementcategoriesByName[typesByRole[role]].id,
      isPrimary: role === 'title',
      ...(categoriesOf[role] && { elementData: categoriesOf[role] }),
    }))
}

export const isVirtualElement = (element: object): element is VirtualElement =>
  'key' in element && typeof element.key === 'string'

type OfRole = Pick<VirtualElement, 'elementcategory'> & { resourceRole?: string | null }

/** The field that stands for the virtual one in this list. */
export const concretizeVirtualElement = (
  { resourceRole, elementcategory }: OfRole,
  listElements: readonly ListElement[],
): ListElement | undefined =>
  listElements.find(element =>
    resourceRole ? element.resourceRole === resourceRole : element.elementcategory === elementcategory,
  )

const categoriesOf = (element: { elementData?: { predefinedCategories?: readonly Category[] } | null }) =>
  element.elementData?.predefinedCategories ?? []

/** Only stages have roles. */
const keysFor = ({ resourceRole }: VirtualElement) =>
  resourceRole === 'stage' ? keyOfStage : ({ name }: Pick<Category, 'name'>) => keyOfName(name)

/** A position is empty where the list has no such category. `onUnknown` hears of keys that no list has. */
export function concretizeCategoryKeys(
  keys: readonly string[],
  virtualElement: VirtualElement,
  listElement: ListElement,
  onUnknown: (key: string) => void = () => {},
): (number | undefined)[] {
  const keyOf = keysFor(virtualElement)
  return keys.map(given => {
    const normal = normalizeVirtualCategoryKey(given)
    const key = normal.startsWith('name:') ? keyOf({ name: normal.slice('name:'.length) }) : normal
    const virtual = virtualElement.elementData?.predefinedCategories.find(category => category.key === key)
    if (!virtual) {
      onUnknown(key)
      return undefined
    }
    return categoriesOf(listElement).findLast(category => keyOf(category) === key)?.id
  })
}

export function virtualizeCategoryIds(
  ids: readonly number[],
  virtualElement: VirtualElement,
  listElement: ListElement,
  onUnknown: (id: number) => void = () => {},
): (string | undefined)[] {
  const virtual = virtualElement.elementData?.predefinedCategories ?? []
  const keyOf = keysFor(virtualElement)
  return ids.map(id => {
    const category = categoriesOf(listElement).find(each => each.id === id)
    if (!category) {
      onUnknown(id)
      return undefined
    }
    return virtual.findLast(({ key }) => key === keyOf(category))?.key
  })
}

const constant = (value: boolean): FilterTerm => ({ type: 'constant', value })
/** In a filter over many lists they are keys. */
const categoryKeysOf = ({ filterCategories = [] }: FilterTerm) =>
  filterCategories as readonly unknown[] as readonly string[]

interface ForList {
  virtualElements: readonly VirtualElement[]
  listElements: readonly ListElement[]
  onUnknown?: (key: string) => void
}

/** What the list has no field or category for becomes a constant: so no filter ever fails, and none lets pass too much. */
export function concretizeFilterTree(tree: FilterNode | null | undefined, given: ForList): FilterTree {
  if (isFilterEmpty(tree)) return {}
  return mapFilterTerms(tree as FilterNode, term => concretizeTerm(term, given))
}

function concretizeTerm(term: FilterTerm, { virtualElements, listElements, onUnknown }: ForList): FilterTerm {
  const { elementKey, ...rest } = term
  if (elementKey === undefined) return term
  const { modus, dateType, negated = false } = term
  const virtualElement = virtualElements.find(({ key }) => key === normalizeVirtualElementKey(elementKey))
  const listElement = virtualElement && concretizeVirtualElement(virtualElement, listElements)
  // As of an entry without a value.
  if (!listElement) return constant((modus === 'isEmpty' || dateType === dateTimeFilterModi.EMPTY) !== negated)
  const concrete = { ...rest, elementId: listElement.id }
  if (listElement.elementcategory !== elementcategoriesByName.Categories.id || !term.filterCategories) return concrete
  const ids = concretizeCategoryKeys(categoryKeysOf(term), virtualElement, listElement, onUnknown)
  const filterCategories = ids.filter(id => id !== undefined)
  const isIncomplete = filterCategories.length < ids.length
  const isEquals = modus === undefined || modus === null || modus === 'equals'
  if (isIncomplete && (isEquals || (modus === 'contains' && !filterCategories.length))) return constant(negated)
  return { ...concrete, filterCategories }
}
