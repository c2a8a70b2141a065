/**
 * Dashboards as the rest of this area sees them. A dashboard is a row of records, each of which is drawn by the widget of
 * its type. Records are a stored format.
 */
import type { FunctionComponent } from 'preact'
import type { Observable, TextKey } from '#client/core'
import type { EntryCondition, FieldsByListId, VirtualElement } from '#client/personal-views'
import type { IconName, PartialResult } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { SourceFilter } from '#shared/filters/source-filter'

export interface WidgetRecord {
  uuid: string
  type: string
  title: string
  /** On a grid of twelve columns; what is vertical is in pixels. */
  columns?: number
  height?: number
  offsetColumns?: number
  offsetTop?: number
  settings?: Readonly<Record<string, unknown>> | null
}

export const widgetTypes = {
  progressRing: 'progressRing',
  actions: 'actions',
  taskList: 'taskList',
  monthOverview: 'monthOverview',
  chart: 'chart',
  listChart: 'listChart',
  projects: 'projects',
  day: 'day',
  aggregation: 'aggregation',
  chat: 'chat',
  stickyNote: 'stickyNote',
  richText: 'richText',
} as const

/** Dashboards over many lists, that of one list, or both. */
export type WidgetScope = 'userView' | 'listView' | 'universal'

export const presetGroups = [
  { id: 'charts', translateId: 'WIDGETS.CHARTS', icon: 'chart-bar' },
  { id: 'lists', translateId: 'WIDGETS.LISTS', icon: 'list' },
  { id: 'calendar', translateId: 'WIDGETS.CALENDAR', icon: 'calendar' },
  { id: 'utilities', translateId: 'WIDGETS.UTILITIES', icon: 'tools' },
] as const satisfies readonly { id: string; translateId: TextKey; icon: IconName }[]
export type PresetGroupId = (typeof presetGroups)[number]['id']

/** A widget ready to be taken, with its first settings. */
export interface WidgetPreset {
  widgetType: string
  translateId: TextKey
  translateValues?: Readonly<Record<string, string>>
  descriptionTranslateId: TextKey
  groupId: PresetGroupId
  imageSrc?: string
  columns?: number
  height?: number
  settings?: object
}

export interface ShownEntries {
  /** Over virtual fields; on the dashboard of a list over its own. */
  filter: FilterTree | null
  /** Only of these. On the dashboard of a list it is that one. */
  listIds?: readonly number[]
  condition?: EntryCondition
}

/** What a dashboard gives all its widgets. */
export interface Dashboard {
  scope: Exclude<WidgetScope, 'universal'>
  /** Those that its widgets may draw on. */
  lists$: Observable<readonly List[]>
  /** Null until they are known. */
  fields$: Observable<PartialResult<FieldsByListId> | null>
  /** Null until they are known, and on the dashboard of a list. */
  virtualElements$: Observable<readonly VirtualElement[] | null>
  /** What all entries have to meet: on the dashboard of a list its filter. */
  filterTree$?: Observable<FilterTree | null>
  workspaceId$: Observable<number | null>
  /** The lists of every widget that does not choose its own. */
  defaultSourceFilter$: Observable<SourceFilter | null>
  canEdit$: Observable<boolean>
  showEntries(shown: ShownEntries): void
}

export interface WidgetProps {
  widget$: Observable<WidgetRecord>
  dashboard: Dashboard
  /** Those lists of the dashboard that this widget draws on. */
  sourceLists$: Observable<readonly List[]>
  /** Of its body, in pixels. */
  width$: Observable<number>
  height$: Observable<number>
  /** Given settings take the place of all settings. */
  update: (updates: Partial<WidgetRecord>) => void
}
export interface WidgetSettingsProps {
  settings$: Observable<Readonly<Record<string, unknown>>>
  /** Keeps the other settings. */
  change: (settings: Readonly<Record<string, unknown>>) => void
  dashboard: Dashboard
  /** Those that a widget of this type can draw on. */
  supportedLists$: Observable<readonly List[]>
  /** Of a new one, for as long as nobody has typed its title. */
  nameAfter?: (content: string) => void
}

export interface PresetQuestion {
  virtualElements: readonly VirtualElement[]
  workspaceId: number | null
  list?: List
  listElements: readonly ListElement[]
  /** Those that the configuration of the app has for a type. */
  getUsualPresets(context: { widgetType: string; list: List; listElements: readonly ListElement[] }): WidgetPreset[]
}

export interface WidgetDefinition {
  type: string
  sortOrder: number
  widgetScope: WidgetScope
  component(): Promise<FunctionComponent<WidgetProps>>
  settingsComponent?(): Promise<FunctionComponent<WidgetSettingsProps>>
  getSupportedLists?(lists: readonly List[]): readonly List[]
  /** Without it nobody can add one. */
  getPresets?(question: PresetQuestion, getImage: (fileName: string) => string): WidgetPreset[]
  /** False for a widget that is all body, and has its buttons there. */
  showHeader?: false
  /** Whoever adds one writes on it at once: its field takes the focus by `typingFor`. */
  beginsWithWriting?: true
}
export const defineWidget = (definition: WidgetDefinition): WidgetDefinition => definition
