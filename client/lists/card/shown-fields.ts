/** Which fields an entry card shows below its title. */
import { partition } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName, type FieldTypeId } from '#shared/elements/element-categories'
import type { TaskData } from '#shared/tasks/tasks'
import { getNonEmptyElements } from '../open-list/entry-helpers'

export interface ShownFields {
  listElements: readonly ListElement[]
  entry: ListEntry
  /** The title counts as one of them. */
  maxListElements: number | 'MAX' | undefined
  taskData: TaskData | null
  /** It shows whether a task is open or done, so the stage need not. */
  hasTick?: boolean
  /** Has room for one label, which is the stage, so that those of all lines say the same. */
  namesStage?: boolean
  isWanted?: (element: ListElement) => boolean
}

const isOwnField = ({ isPrimary, elementcategory }: ListElement) =>
  !isPrimary && !elementcategoriesById[elementcategory as FieldTypeId]?.isStatic

function isSaidByTick(entry: ListEntry, { listElementKey, todo, done }: TaskData): boolean {
  const [stage, ...more] = entry[listElementKey] ?? []
  return !more.length && (stage === todo?.id || stage === done?.id)
}

/** A sign and a number: there is always room for them beside other fields. */
const isSmall = ({ elementcategory }: ListElement) =>
  elementcategory === elementcategoriesByName.Files.id || elementcategory === elementcategoriesByName.Subentries.id

/** Those that there is room for, in their order. An empty one among the first makes no room for a later one. */
function chooseFields(given: ShownFields): ListElement[] {
  const { listElements, maxListElements, taskData, isWanted = () => true } = given
  const limit = maxListElements === 'MAX' || maxListElements === undefined ? listElements.length : maxListElements
  const wanted = listElements.filter(element => isOwnField(element) && isWanted(element))
  // The tick stands for the stage, so the stage takes the room of no other field: calendars showed nobody's face.
  const stage = given.hasTick ? taskData?.listElement.uuid : undefined
  const [small, large] = partition(wanted, element => isSmall(element) || element.uuid === stage)
  const shown = new Set(limit > 1 ? [...small, ...large.slice(0, limit - 1)] : [])
  return wanted.filter(element => shown.has(element))
}

export function getShownFields(given: ShownFields): ListElement[] {
  const { entry, taskData } = given
  const filled = getNonEmptyElements(chooseFields(given), entry, {
    checkReferencesForSubentries: taskData !== null,
  })
  return given.hasTick && !given.namesStage && taskData && isSaidByTick(entry, taskData)
    ? filled.filter(({ uuid }) => uuid !== taskData.listElement.uuid)
    : filled
}

const isLabels = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Categories.id
const isPeople = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Persons.id
const isDate = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Date.id
const isDependencies = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Dependencies.id

/**
 * In the lines of one list: what has a column beside those for labels, the first date and people. Also where this entry
 * holds nothing, so that the values of all lines stand below each other.
 */
export function getColumnFields(given: ShownFields): ListElement[] {
  const fields = chooseFields(given)
  const date = fields.find(isDate)
  return fields.filter(
    element =>
      element !== date && ![isSmall, isLabels, isPeople, isDependencies].some(hasOtherPlace => hasOtherPlace(element)),
  )
}
