/** What a dashboard shows before anybody has arranged it, and the charts that a list offers ready-made. */
import { findService, type TextKey, text } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isListProject } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import type { AppConfigProvider } from '../app-config'

type WithFields = { list: List; listElements: readonly ListElement[] }
/** On a grid of twelve columns; what is vertical is in pixels. */
type WidgetPlace = [columns: number, height: number, offsetColumns: number, offsetTop: number]
type Widget = ReturnType<typeof widget>

declare module '#client/shell' {
  interface Hooks {
    getWidgetPresets: (context: WithFields & { widgetType: string }) => ReturnType<typeof makePreset>[]
    defaultListDashboardWidgets: (context: WithFields) => Widget[]
    defaultUserDashboardWidgets: (context: { view: { workspaceId?: number | null } }) => Widget[]
  }
}

function widget(
  type: string,
  title: TextKey,
  [columns, height, offsetColumns, offsetTop]: WidgetPlace,
  settings: Record<string, unknown>,
) {
  return { uuid: createUUID(), type, title: text(title), columns, height, offsetColumns, offsetTop, settings }
}

function makePreset(
  translateId: TextKey,
  imageSrc: string | undefined,
  columns: number,
  height: number,
  settings: object,
) {
  return {
    widgetType: 'listChart',
    translateId,
    descriptionTranslateId: `${translateId}_DESCRIPTION`,
    imageSrc,
    groupId: 'charts',
    columns,
    height,
    settings,
  }
}

/** Where the field is missing the chart asks for one. */
const countBy = (chartTypeKey: string, field: string | null, more = {}) => ({
  chartTypeKey,
  groupByLevel1ElementUuid: field,
  aggregationByElementId: 'count',
  ...more,
})
const thenByStatus = { groupByLevel2ElementUuid: 'taskStatus' }

function fieldsOf({ listElements }: WithFields) {
  const withRole = (role: string) => listElements.find(({ resourceRole }) => resourceRole === role)?.uuid ?? null
  const persons =
    listElements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)?.uuid ?? null
  return { stage: withRole('stage'), assignments: withRole('assignments'), tags: withRole('tags'), persons }
}

export function answerWithWidgets({ setInContext }: AppConfigProvider): void {
  setInContext('defaultUserDashboardWidgets', [], () => [])

  setInContext('getWidgetPresets', ['Injector'], ({ Injector }, context) => {
    if (context.widgetType !== 'listChart') return []
    const widgets = findService(Injector, 'WidgetService')
    const preset = (
      translateId: TextKey,
      picture: string,
      ...size: [columns: number, height: number, settings: object]
    ) => makePreset(translateId, widgets?.getWidgetImageUrl(picture), ...size)
    const { stage, assignments, tags, persons } = fieldsOf(context)
    if (!isListProject(context.list))
      return [preset('CUSTOM_CHART', 'custom_chart.png', 4, 360, countBy('pie', persons))]
    return [
      preset('ENTRIES_BY_STAGE', 'tasks_by_stage.png', 4, 360, countBy('pie', stage)),
      preset(
        'TASK_STATUS_BY_ASSIGNEE',
        'task_status_by_assignee.png',
        5,
        400,
        countBy('bar', assignments, thenByStatus),
      ),
      preset('TAG_USAGE', 'tag_usage.png', 3, 300, countBy('doughnut', tags, { showLegend: true })),
      preset(
        'ENTRIES_BY_STATUS',
        'tasks_by_status.png',
        3,
        300,
        countBy('doughnut', 'taskStatus', { showLegend: false }),
      ),
      preset('CUSTOM_CHART', 'custom_chart.png', 4, 360, countBy('bar', stage)),
    ]
  })

  setInContext('defaultListDashboardWidgets', [], (_, context) => {
    const { assignments, tags, persons } = fieldsOf(context)
    const nameOfPersons = context.listElements.find(({ uuid }) => uuid === persons)?.name
    const note = {
      text: text('NEW_LIST_TEMPLATE.ELEMENTS.NOTES'),
      font: 'arial',
      backgroundColor: '#fff9c6',
      textColor: '#000000',
    }
    if (!isListProject(context.list)) {
      return [
        {
          ...widget('listChart', 'CUSTOM_CHART', [4, 360, 3, 0], countBy('pie', persons)),
          ...(nameOfPersons && { title: nameOfPersons }),
        },
        widget('stickyNote', 'STICKY_NOTES', [3, 360, 0, 0], note),
      ]
    }
    return [
      widget('listChart', 'TASK_STATUS_BY_ASSIGNEE', [6, 300, 0, 360], countBy('bar', assignments, thenByStatus)),
      widget('listChart', 'TAG_USAGE', [4, 360, 3, 0], countBy('pie', tags)),
      widget('stickyNote', 'STICKY_NOTES', [3, 360, 0, 0], note),
    ]
  })
}

/** Of the base app. That of a workspace gives three columns to its chat. */
export function firstDashboardWidgets(isOfWorkspace: boolean): Widget[] {
  const ofAllLists = () => ({
    sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
    ...(isOfWorkspace && { virtualFilterTree: {} }),
  })
  const chart = (chartTypeKey: string, groupByLevel1ElementKey: string, more: object) => ({
    ...ofAllLists(),
    chartTypeKey,
    groupByLevel1ElementKey,
    aggregateByKey: 'count',
    ...more,
  })
  const byStatus = { groupByLevel2ElementKey: 'taskStatus' }
  const [width, upper, lower] = isOfWorkspace ? [9, 5, 3] : [12, 6, 4]
  return [
    widget(
      'chart',
      'TASK_STATUS_BY_ASSIGNEE',
      [upper, 450, 0, 0],
      chart('bar', 'assignments', { ...byStatus, showLegend: false }),
    ),
    widget(
      'chart',
      'ENTRIES_BY_STATUS',
      [width - upper, 450, upper, 0],
      chart('doughnut', 'taskStatus', { showLegend: true, overrideDefaultSourceFilter: false }),
    ),
    widget('monthOverview', 'MONTH_OVERVIEW', [lower, 390, 0, 450], ofAllLists()),
    widget('chart', 'TASK_STATUS_BY_LIST', [width - lower, 390, lower, 450], chart('bar', 'listId', byStatus)),
    ...(isOfWorkspace ? [widget('chat', 'CHAT', [3, 840, 9, 0], {})] : []),
  ]
}
