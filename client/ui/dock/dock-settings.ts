/**
 * Which dialogs stand beside the page instead of floating over it: in which column, at which place, and whether they
 * are open.
 */

export const dockModes = ['outerRight', 'innerRight', 'innerLeft', 'outerLeft'] as const
/** Inner columns stand beside the main view, outer ones at the edge of the window. `none` is floating. */
export type DockMode = (typeof dockModes)[number] | 'none'

export interface DockSettings {
  readonly dockMode: DockMode
  readonly sortOrder: number
  /** It comes back by itself when its toggle does. */
  readonly isOpen?: boolean
  /** The address of a published list says so, and nobody's own choice. */
  readonly isSetByLink?: boolean
}
/** By the name under which dialogs are docked. */
export type DockTable = Readonly<Record<string, DockSettings>>

export const defaultDockTable: DockTable = {
  navigationPanel: { dockMode: 'none', isOpen: false, sortOrder: 0 },
  entryDetails: { dockMode: 'outerRight', isOpen: false, sortOrder: 0 },
  entriesSidepanel: { dockMode: 'outerRight', isOpen: false, sortOrder: 0 },
  notificationDetails: { dockMode: 'outerRight', isOpen: false, sortOrder: 0 },
  userTagsFilter: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  userAssignmentsFilter: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  mindmapUnconnectedEntries: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  calendarUndatedEntries: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  userCalendarSources: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  hierarchyUnconnectedEntries: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
  wikiNavigation: { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 },
}

const floating: DockSettings = { dockMode: 'none', sortOrder: 0 }

/** A column that is not offered here, as on phones, leaves the dialog floating. */
export function dockSettingsOf(key: string | undefined, table: DockTable, enabled: readonly DockMode[]): DockSettings {
  const settings = key === undefined ? floating : { ...floating, ...table[key] }
  return enabled.includes(settings.dockMode) ? settings : floating
}

export interface DockChange extends Partial<DockSettings> {
  key: string
}

/** Puts a dialog into its place, and numbers its column anew. `count` dialogs are open in that column now. */
export function withDockChange(table: DockTable, { key, ...change }: DockChange, count: number): DockTable {
  const settings = { dockMode: 'none' as DockMode, sortOrder: count, isOpen: true, ...table[key], ...change }
  const column = Object.keys(table).filter(other => other !== key && table[other]?.dockMode === settings.dockMode)
  column.sort((a, b) => (table[a]?.sortOrder ?? 0) - (table[b]?.sortOrder ?? 0))
  column.splice(settings.sortOrder, 0, key)
  const numbered = column.map((name, sortOrder) => [name, { ...(name === key ? settings : table[name]), sortOrder }])
  return { ...table, ...Object.fromEntries(numbered) }
}
