/** By what the entries of a dashboard can be divided: their lists, how urgent they are, or what they hold in a field. */
import { fieldViewOf } from '#client/controls'
import { type Scope, text } from '#client/core'
import type { VirtualElement } from '#client/personal-views'
import { type Face, faceOf, type IconName, iconOf } from '#client/ui'
import type { Grouping, GroupKey } from '#contract/entry-groups'
import type { Category, List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { type TaskStatusId, taskStatus } from '#shared/constants/data-model/fields'
import { dateTimeFilterModi, filterTermModi } from '#shared/constants/data-model/filters'
import { elementcategoriesById, elementcategoriesByName } from '#shared/elements/element-categories'
import { isElementDueDate } from '#shared/elements/elements'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { categoryColors } from '#shared/formats/colors'
import { nameWithFolder } from '#shared/places/names'
import { getTaskData, isCategoryDone } from '#shared/tasks/tasks'
import { getLighterColor, getTransparentColor } from '#shared/utils/colors'

/** What stands beside the name of a value. */
export type ValueSign = { list: List } | { person: Face } | { icon: IconName; color?: string }

export interface ChartAxis {
  key: string
  name: string
  icon?: IconName
  /**
   * How the entries of a list are told apart; `all` where they belong together. Null: the list knows nothing of it, and
   * its entries are left out.
   */
  ask(list: List, elements: readonly ListElement[]): Grouping | { all: GroupKey } | null
  /** What an answer stands for in all lists. Null is no value. */
  read(key: GroupKey, elements: readonly ListElement[]): GroupKey
  label(value: GroupKey): string
  /** Where it stands among the others, such as a stage among those before and behind it. */
  placeOf?(value: GroupKey): number
  color(value: GroupKey, index: number): string
  sign?(value: GroupKey): ValueSign | undefined
  /** Only the entries with this value meet them. */
  terms(value: GroupKey): FilterTerm[]
}

/** Stands for categories that their field has lost. */
const unknown = 'unknown'
const paletteColor = (index: number) => categoryColors[index % categoryColors.length]?.colorHex ?? ''
const quiet = (color: string) => getTransparentColor(color, 0.7)
/** Neighbours in the palette are alike: people and lists side by side take colours that are far apart. */
const distinctStep = 7
const distinctColor = (index: number) => paletteColor(1 + index * distinctStep)
/** Of what has no value there: it is the least that a chart tells. */
const colorOfNone = ({ isDark }: Names) => (isDark() ? '#4d5154' : '#c9cccf')

/** From 0 to 255, as bright as people see it. */
function brightnessOf(color: string): number {
  const [red = 0, green = 0, blue = 0] = (color.match(/[\da-f]{2}/gi) ?? []).map(pair => Number.parseInt(pair, 16))
  return 0.3 * red + 0.59 * green + 0.11 * blue
}
/** The deepest colours of the palette can't be told apart on a dark sheet. */
const colorFor = ({ isDark }: Names, color: string) =>
  isDark() && brightnessOf(color) < 75 ? getLighterColor(color, 0.35) : color

interface Names {
  listsById: () => Readonly<Record<number, List | undefined>>
  nameOfList: (list: List) => string
  organizationOf: (list: List) => number | null
  organizationName: (id: number) => string | undefined
  findPerson: (id: number) => Face | undefined
  isDark: () => boolean
}
/** Read in a drawing or a computed value, names follow their changes. */
export function namesFor(scope: Scope, findUser: (id: number) => User | undefined): Names {
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const organizations = scope.service('TavrikOrganizationService')
  const backgrounds = scope.service('BackgroundsService')
  return {
    listsById: () => cache.listsById$.getValue(),
    nameOfList: list => nameWithFolder(list, cache.allWorkspaces$.getValue()),
    organizationOf: ({ workspaceId }) => cache.allWorkspacesById$.getValue()[workspaceId]?.organizationId ?? null,
    organizationName: id => organizations.organizationsById$.getValue()[id]?.name,
    findPerson(id) {
      const user = findUser(id)
      return user && faceOf(user)
    },
    isDark: () => backgrounds.isActiveBackgroundDark(),
  }
}

const byList = (names: Names): ChartAxis => ({
  key: 'listId',
  name: text('LOCATION'),
  icon: iconOf('ti ti-collection-two'),
  ask: ({ id }) => ({ all: id ?? null }),
  read: key => key,
  label(value) {
    const list = names.listsById()[value as number]
    return list ? names.nameOfList(list) : text('ERRORS.NOT_FOUND.NAME')
  },
  color: (_, index) => colorFor(names, distinctColor(index)),
  sign(value) {
    const list = names.listsById()[value as number]
    return list && { list }
  },
  terms: () => [],
})
const byOrganization = (names: Names): ChartAxis => ({
  ...byList(names),
  key: 'organizationId',
  name: text('ORGANIZATION'),
  icon: iconOf('ti ti-3members-o'),
  ask: list => ({ all: names.organizationOf(list) }),
  label: value => names.organizationName(value as number) ?? text('ERRORS.NOT_FOUND.NAME'),
  sign: () => ({ icon: 'briefcase' }),
})

interface StatusFields {
  /** How terms name the two fields and the category that means done. */
  stage: Partial<FilterTerm>
  dueDate: Partial<FilterTerm>
  done: unknown
}
const dateTypes: Readonly<Record<string, readonly { dateType: number; negated: boolean }[]>> = {
  unscheduled: [{ dateType: dateTimeFilterModi.EMPTY, negated: false }],
  // What began before today or goes on after it is due today, too.
  overdue: [
    { dateType: dateTimeFilterModi.OVERDUE, negated: false },
    { dateType: dateTimeFilterModi.TODAY, negated: true },
  ],
  dueToday: [{ dateType: dateTimeFilterModi.TODAY, negated: false }],
  upcoming: [
    { dateType: dateTimeFilterModi.UPCOMING, negated: false },
    { dateType: dateTimeFilterModi.TODAY, negated: true },
  ],
}
const byTaskStatus = (names: Names, { stage, dueDate, done }: StatusFields): ChartAxis => ({
  key: 'taskStatus',
  name: text('TASK_STATUS'),
  icon: iconOf('ti ti-to-do2'),
  ask: (list, elements) => ({
    by: 'taskStatus',
    dateElementId: elements.find(isElementDueDate)?.id ?? null,
    stageElementId: getTaskData({ list, listElements: elements })?.listElement.id ?? null,
  }),
  read: key => key,
  label: value => text(taskStatus[value as TaskStatusId].translateId),
  color(value) {
    if (value === taskStatus.unscheduled.id) return colorOfNone(names)
    const { colorDarkTheme, colorLightTheme } = taskStatus[value as TaskStatusId]
    return quiet(names.isDark() ? colorDarkTheme : colorLightTheme)
  },
  terms: value => [
    {
      ...stage,
      modus: filterTermModi.EQUALS,
      negated: value !== 'completed',
      filterCategories: [done] as number[],
    },
    ...(dateTypes[value as string] ?? []).map(term => ({ ...dueDate, modus: null, ...term })),
  ],
})

interface Field {
  key: string
  name: string
  typeName: 'Categories' | 'Persons'
  /** How terms name it. */
  term: Partial<FilterTerm>
  find(elements: readonly ListElement[]): ListElement | undefined
  /** From a category of a list to the one that all lists share. */
  readCategory(id: number, element: ListElement): GroupKey | undefined
  /** In their order, by what stands for them in all lists. */
  categories: ReadonlyMap<GroupKey, Pick<Category, 'name' | 'colorHex'>>
}
function byField(names: Names, { key, name, typeName, term, find, readCategory, categories }: Field): ChartAxis {
  const isPeople = typeName === 'Persons'
  const findCategory = (value: GroupKey) => categories.get(value)
  const places = new Map([...categories.keys()].map((value, place) => [value, place]))
  const icon = iconOf(fieldViewOf({ elementcategory: elementcategoriesByName[typeName].id }).iconClassNames)
  return {
    key,
    name,
    icon,
    ask(_, elements) {
      const elementId = find(elements)?.id
      return elementId === undefined ? null : { by: 'field', elementId }
    },
    read(answered, elements) {
      const element = find(elements)
      if (answered === null || isPeople || !element) return answered
      return readCategory(answered as number, element) ?? unknown
    },
    label(value) {
      if (value === null) return text(isPeople ? 'WIKI_VIEW.UNASSIGNED' : 'UNLABELED')
      if (isPeople) return names.findPerson(value as number)?.name ?? text('STORE.USER_NOT_CACHED')
      return findCategory(value)?.name ?? text('UNKNOWN_CATEGORY')
    },
    placeOf: value => places.get(value) ?? places.size,
    color(value, index) {
      const color = isPeople && value !== null ? distinctColor(index) : findCategory(value)?.colorHex
      return color ? colorFor(names, color) : colorOfNone(names)
    },
    sign(value) {
      const person = isPeople ? names.findPerson(value as number) : undefined
      if (person) return { person }
      return icon && { icon, color: isPeople ? undefined : findCategory(value)?.colorHex }
    },
    terms: value => [
      {
        ...term,
        negated: false,
        ...(value === null
          ? { modus: filterTermModi.EMPTY }
          : {
              modus: filterTermModi.CONTAINS,
              [isPeople ? 'filterPersons' : 'filterCategories']: [value] as number[],
            }),
      },
    ],
  }
}

/** Those of dashboards over many lists. */
export function axesOfManyLists(scope: Scope, names: Names, virtualElements: readonly VirtualElement[]): ChartAxis[] {
  const { concretizeVirtualElement, virtualizeConcreteCategoryIds } = scope.service('VirtualElementsService')
  const withRole = (role: string) => virtualElements.find(({ resourceRole }) => resourceRole === role)
  const stage = withRole('stage')
  const dueDate = withRole('dueDate')
  const done = stage?.elementData?.predefinedCategories.find(isCategoryDone)
  const fields = [stage, withRole('tags'), withRole('assignments')].flatMap(virtualElement => {
    if (!virtualElement) return []
    const categories = virtualElement.elementData?.predefinedCategories ?? []
    return byField(names, {
      key: virtualElement.key,
      name: virtualElement.name,
      typeName: virtualElement.elementcategory === elementcategoriesByName.Persons.id ? 'Persons' : 'Categories',
      term: { elementKey: virtualElement.key },
      find: listElements => concretizeVirtualElement({ listElements, virtualElement }),
      readCategory: (id, listElement) =>
        virtualizeConcreteCategoryIds({ categoryIds: [id], virtualElement, listElement })[0],
      categories: new Map(categories.map(category => [category.key, category])),
    })
  })
  return [
    byList(names),
    byOrganization(names),
    ...(stage && dueDate && done
      ? [
          byTaskStatus(names, {
            stage: { elementKey: stage.key },
            dueDate: { elementKey: dueDate.key },
            done: done.key,
          }),
        ]
      : []),
    ...fields,
  ]
}

/** Those of the dashboard of one list: its own fields. */
export function axesOfList(names: Names, list: List, elements: readonly ListElement[]): ChartAxis[] {
  const fields = elements.flatMap(element => {
    const typeName = elementcategoriesById[element.elementcategory].name
    if (typeName !== 'Categories' && typeName !== 'Persons') return []
    return byField(names, {
      key: element.uuid,
      name: element.name,
      typeName,
      term: { elementId: element.id },
      find: listElements => listElements.find(({ uuid }) => uuid === element.uuid),
      readCategory: (id, { elementData }) => elementData?.predefinedCategories?.find(each => each.id === id)?.id,
      categories: new Map(element.elementData?.predefinedCategories?.map(category => [category.id ?? null, category])),
    })
  })
  const taskData = getTaskData({ list, listElements: elements })
  const dueDate = elements.find(isElementDueDate)
  if (!taskData?.done || !dueDate) return fields
  const status = byTaskStatus(names, {
    stage: { elementId: taskData.listElement.id },
    dueDate: { elementId: dueDate.id },
    done: taskData.done.id,
  })
  return [...fields, status]
}
