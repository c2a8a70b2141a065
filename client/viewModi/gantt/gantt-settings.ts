/** What a timeline keeps with its view, and the fields that follow from it. */
import type { Observable, Scope } from '#client/core'
import type { ViewSettings } from '#client/lists'
import { isTimeUnit, type TimeUnit } from '#client/viewModi/workload'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { holdsHours } from '#shared/text/hours'

export interface GanttSettings {
  unit: TimeUnit
  excludeSaturdays: boolean
  excludeSundays: boolean
  /** In hours. */
  maxWorkloadPerDayAndUser: number
  showResourcePlanning: boolean
  showCriticalPaths: boolean
  /** Whoever moves a parent moves all below it. */
  autoAdjustDatesOfSubentries: boolean
}
/** By the name of their setting, which holds a short id, the fields that a timeline uses. */
export const ganttFields = {
  dateElementShortId: 'Date',
  secondaryDateElementShortId: 'Date',
  subentriesElementShortId: 'Subentries',
  assignmentsElementShortId: 'Persons',
  workloadElementShortId: 'Number',
} as const satisfies Record<string, FieldTypeName>
export type GanttFieldSetting = keyof typeof ganttFields

/** Those that a timeline can do without. */
export const isOptional = (name: GanttFieldSetting): boolean =>
  name === 'secondaryDateElementShortId' || name === 'workloadElementShortId'

const usual: GanttSettings = {
  unit: 'week',
  excludeSaturdays: true,
  excludeSundays: true,
  maxWorkloadPerDayAndUser: 8,
  showResourcePlanning: false,
  showCriticalPaths: false,
  autoAdjustDatesOfSubentries: true,
}

/** Whatever a view has stored. */
export function readGanttSettings(settings: ViewSettings): GanttSettings {
  const read = (name: keyof GanttSettings) => {
    const isStored = typeof settings[name] === typeof usual[name]
    return isStored ? settings[name] : usual[name]
  }
  const values = Object.fromEntries((Object.keys(usual) as (keyof GanttSettings)[]).map(name => [name, read(name)]))
  const { unit, maxWorkloadPerDayAndUser: most } = values as unknown as GanttSettings
  return {
    ...(values as unknown as GanttSettings),
    unit: isTimeUnit(unit) ? unit : usual.unit,
    maxWorkloadPerDayAndUser: Number.isFinite(most) && most >= 0 ? most : usual.maxWorkloadPerDayAndUser,
  }
}

export const isOfType = ({ elementcategory }: Pick<ListElement, 'elementcategory'>, type: FieldTypeName): boolean =>
  elementcategory === elementcategoriesByName[type].id

/**
 * The field that the settings name; else the first of its type. Nobody has a second date unasked, and a price or a number of
 * copies is no work.
 */
export function findGanttField(
  elements: readonly ListElement[],
  settings: ViewSettings,
  name: GanttFieldSetting,
): ListElement | null {
  const fitting = elements.filter(element => isOfType(element, ganttFields[name]))
  const chosen = fitting.find(({ shortId }) => shortId !== undefined && shortId === settings[name])
  if (chosen || (isOptional(name) && settings[name] === null)) return chosen ?? null
  if (name === 'workloadElementShortId') return fitting.find(holdsHours) ?? null
  return name === 'secondaryDateElementShortId' ? null : (fitting[0] ?? null)
}

export function followGanttFields(
  scope: Scope,
  listElements$: Observable<readonly ListElement[]>,
  settings$: Observable<ViewSettings>,
) {
  /** What a timeline can't do without stays as it was until the list screen has replaced the view. */
  const follow = <T extends ListElement | null>(
    find: (elements: readonly ListElement[], settings: ViewSettings) => T,
  ) => {
    let known: T | undefined
    return scope.DistinctObservableValue([listElements$, settings$], (elements, settings) => {
      known = find(elements, settings) ?? known
      return known as NonNullable<T>
    })
  }
  const chosen = (name: GanttFieldSetting) =>
    scope.DistinctObservableValue([listElements$, settings$], (elements, settings) =>
      findGanttField(elements, settings, name),
    )
  return {
    dateElement$: follow((elements, settings) => findGanttField(elements, settings, 'dateElementShortId')),
    subentriesElement$: follow((elements, settings) => findGanttField(elements, settings, 'subentriesElementShortId')),
    dependenciesElement$: follow(elements => elements.find(element => isOfType(element, 'Dependencies')) ?? null),
    secondaryDateElement$: chosen('secondaryDateElementShortId'),
    assignmentsElement$: chosen('assignmentsElementShortId'),
    workloadElement$: chosen('workloadElementShortId'),
  }
}
