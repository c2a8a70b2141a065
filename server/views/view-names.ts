/** What a view is called that nobody has named, in the language of whoever it is made for. */
import type { User } from '#contract/users'
import { type listViewModi, type userViewModi, viewTypes } from '#shared/views/view-types'

const names: Record<keyof typeof listViewModi | keyof typeof userViewModi, readonly [english: string, german: string]> =
  {
    TABLE: ['Table', 'Tabelle'],
    CALENDAR: ['Calendar', 'Kalender'],
    KANBAN: ['Board', 'Tafel'],
    LIST: ['List', 'Liste'],
    MINDMAP: ['Mind map', 'Mindmap'],
    MINDMAP_V2: ['Mind map', 'Mindmap'],
    HIERARCHY: ['Hierarchy', 'Hierarchie'],
    GANTT: ['Timeline', 'Zeitplan'],
    WIKI: ['Wiki', 'Wiki'],
    OUTLINE: ['Outline', 'Gliederung'],
    FORM: ['Form', 'Formular'],
    FILES: ['Files', 'Dateien'],
    WIDGETS: ['Dashboard', 'Übersicht'],
    USER_CALENDAR: ['Calendar', 'Kalender'],
    USER_TAGS: ['Tags', 'Markierungen'],
    USER_ASSIGNMENTS: ['Assigned to me', 'Mir zugewiesen'],
    USER_AGENDA: ['Agenda', 'Agenda'],
    USER_TODAY: ['Today', 'Heute'],
    USER_ALL: ['Everything', 'Alles'],
    USER_DONE: ['Done', 'Erledigt'],
    USER_KANBAN: ['Board', 'Tafel'],
    USER_RESOURCE_PLANNING: ['Workload', 'Auslastung'],
    USER_GROUPED_BAR_CHART: ['Bar chart', 'Balkendiagramm'],
    USER_GROUPED_PIE_CHART: ['Pie chart', 'Kreisdiagramm'],
    USER_FILES: ['Files', 'Dateien'],
    USER_WIDGETS: ['Dashboard', 'Übersicht'],
  }
const namesByType = new Map<number, readonly [string, string]>(
  Object.entries(names).map(([key, texts]) => [viewTypes[key as keyof typeof names], texts]),
)

export const nameView = (type: number, user: User | undefined): string =>
  (namesByType.get(type) ?? names.TABLE)[user?.settings?.language === 'de' ? 1 : 0]
