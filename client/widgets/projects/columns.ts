/** By what projects can be sorted, and what each of them holds there. */
import { text } from '#client/core'
import type { VirtualCategory, VirtualElement } from '#client/personal-views'
import type { List } from '#contract/lists'

/** Under the keys of the virtual stages; null for tasks without one. */
export interface ProjectFigures {
  total: number
  done: number
  perStage: ReadonlyMap<string | null, { count: number; hours: number }>
}
export interface Project {
  list: List
  workspaceName: string
  /** The days on which it begins and ends. */
  start: string | null
  end: string | null
  /** Missing while they are not known. */
  figures: ProjectFigures | undefined
}

export interface ProjectColumn {
  key: string
  title: string
  type: 'string' | 'number'
  getValue(project: Project): string | number | null
}

export function getTranslatedColumns(virtualStageElement: VirtualElement | undefined): ProjectColumn[] {
  const stages = virtualStageElement?.elementData?.predefinedCategories ?? []
  const ofStage = (stage: VirtualCategory, prefix: string, title: string, read: 'count' | 'hours'): ProjectColumn => ({
    key: `${prefix}${stage.key}`,
    title,
    type: 'number',
    getValue: ({ figures }) => figures?.perStage.get(stage.key)?.[read] ?? null,
  })
  return [
    { key: 'name', title: text('WIDGETS.PROJECTS.NAME'), type: 'string', getValue: ({ list }) => list.name },
    {
      key: 'description',
      title: text('WIDGETS.PROJECTS.DESCRIPTION'),
      type: 'string',
      getValue: ({ list }) => list.description ?? null,
    },
    {
      key: 'workspaceId',
      title: text('WIDGETS.PROJECTS.FOLDER'),
      type: 'number',
      getValue: ({ list }) => list.workspaceId,
    },
    {
      key: 'startDate',
      title: text('WIDGETS.PROJECTS.START'),
      type: 'string',
      getValue: ({ start }) => start ?? '',
    },
    {
      key: 'endDate',
      title: text('WIDGETS.PROJECTS.END'),
      type: 'string',
      getValue: ({ end }) => end ?? '',
    },
    {
      key: 'total',
      title: text('WIDGETS.PROJECTS.TOTAL'),
      type: 'number',
      getValue: ({ figures }) => figures?.total ?? 0,
    },
    ...stages.map(stage =>
      ofStage(
        stage,
        'total-tasks-for-category--',
        text('WIDGETS.PROJECTS.TASKS_IN_STAGE', { stage: stage.name }),
        'count',
      ),
    ),
    ...stages.map(stage =>
      ofStage(
        stage,
        'total-workload-for-category--',
        text('WIDGETS.PROJECTS.HOURS_IN_STAGE', { stage: stage.name }),
        'hours',
      ),
    ),
  ]
}

/** These stand in every row, with the progress. */
const alwaysShown: readonly string[] = ['name', 'workspaceId', 'startDate', 'endDate', 'total']
/** In pixels: what the rest of a row takes, and each further column. */
const [widthOfRest, widthOfColumn] = [620, 100]

/** The further columns that a row has room for. The one that the projects are sorted by is always among them. */
export function findFurtherColumns(
  columns: readonly ProjectColumn[],
  sortedBy: string,
  width: number,
): readonly ProjectColumn[] {
  const further = columns.filter(({ key }) => !alwaysShown.includes(key))
  const isSorted = ({ key }: ProjectColumn) => key === sortedBy
  const room = Math.floor((width - widthOfRest) / widthOfColumn) - (further.some(isSorted) ? 1 : 0)
  const others = further.filter(column => !isSorted(column)).slice(0, Math.max(room, 0))
  return further.filter(column => isSorted(column) || others.includes(column))
}

export interface ProjectOrder {
  key: string
  direction: 'asc' | 'desc'
}
export const readOrder = (stored: unknown): ProjectOrder => {
  const [order] = Array.isArray(stored) ? (stored as ProjectOrder[]) : []
  return order ?? { key: 'name', direction: 'asc' }
}

/** What is missing counts as the most. A column that is gone leaves the order of the lists. */
export function sortProjects(
  projects: readonly Project[],
  columns: readonly ProjectColumn[],
  { key, direction }: ProjectOrder,
): Project[] {
  const column = columns.find(each => each.key === key)
  if (!column) return [...projects]
  const way = direction === 'desc' ? -1 : 1
  return projects.toSorted((one, other) => {
    const a = column.getValue(one)
    const b = column.getValue(other)
    if (a === b) return 0
    if (a === null || b === null) return a === null ? way : -way
    return a < b ? -way : way
  })
}
