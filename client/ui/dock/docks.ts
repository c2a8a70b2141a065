/**
 * People's choice of where their dialogs stand and how wide the columns are, kept on this device.
 * Inside a frame of another page the places are not kept: there they belong to that page.
 */
import { debounce, merge } from 'es-toolkit'
import { device, type ItemStorage, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import {
  type DockChange,
  type DockMode,
  type DockSettings,
  type DockTable,
  defaultDockTable,
  dockModes,
  dockSettingsOf,
  withDockChange,
} from './dock-settings'

type Widths = Readonly<Partial<Record<DockMode, number>>>
const defaultWidths: Widths = { outerRight: 400, outerLeft: 320, innerLeft: 280, innerRight: 280 }

export interface Docks {
  readonly dockSettings$: Observable<DockTable>
  readonly enabledDockModes$: Observable<readonly DockMode[]>
  readonly widthPerDockMode$: Observable<Widths>
  /** A docked dialog is being dragged to another place. */
  readonly dockableDialogsDragInProgress$: Observable<boolean>
  setDockableDialogsDragInProgress(isInProgress: boolean): void

  getDockSettingsForKey(key: string | undefined): DockSettings
  streamDockSettingsForKey(key: string | undefined, callback: (settings: DockSettings) => void): Stop
  streamIsDockedAndOpenForKey(key: string, callback: (isDockedAndOpen: boolean) => void): Stop
  updateDockSettings(change: DockChange): void
  /**
   * Replaces the whole table; dialogs it leaves out fall back to their defaults.
   */
  setDockSettings(table: DockTable): void

  getWidthForDockMode(dockMode: DockMode): number
  setWidthForDockMode(dockMode: DockMode, width: number): void
}

/** In milliseconds. */
const restingTime = 500

interface Dependencies {
  scope: Scope
  storage: ItemStorage
  isFramed: boolean
  /** What this product has otherwise. */
  defaults?: Readonly<Record<string, Partial<DockSettings>>>
  /** Every table goes through it. */
  middleware?: (table: DockTable) => DockTable
  /**
   * How many dialogs are open in that column. It becomes the place of a dialog that has none yet.
   */
  countDocked(dockMode: DockMode): number
  /** Called once the columns have kept their width for a while. */
  onResized(): void
}

/**
 * A setter puts a new table or new widths into an observable. Readers take them from there, and
 * storage gets them only after 500 ms without another change.
 */
export function makeDocks({
  scope,
  storage,
  isFramed,
  defaults = {},
  middleware,
  countDocked,
  onResized,
}: Dependencies): Docks {
  /** Written once a burst of changes is over. */
  const keep = <T>(key: string, value$: Observable<T>, toStored: (value: T) => object | undefined) => {
    const write = (value: T) => {
      const stored = toStored(value)
      // With `undefined` the older stored value stays. An empty object is written, and that is how
      // a width set back to its default is forgotten.
      if (stored) storage.setItem(key, JSON.stringify(stored))
    }
    return scope.own(value$.onChange(debounce(write, restingTime)))
  }
  const read = <T extends object>(key: string): T => {
    // A missing entry reads as an empty object, and so does broken JSON, after an error in the
    // console. The callers lay it over their defaults, which then hold alone.
    try {
      return JSON.parse(storage.getItem(key) ?? '{}')
    } catch (error) {
      console.error(`What is stored as ${key} can not be read`, error)
      return {} as T
    }
  }

  const enabledDockModes$ = ObservableValue<readonly DockMode[]>(device.isPhone ? [] : dockModes)
  const dragInProgress$ = ObservableValue(false)

  // `merge` writes into its first argument, so the shared `defaultDockTable` is merged into a new
  // object first. It goes deep: `defaults` with only a `dockMode` for `entryDetails` keep its
  // `isOpen` and `sortOrder`.
  const defaultTable: DockTable = merge(merge({}, defaultDockTable), defaults)
  // Here whole entries are replaced, not single fields. A dialog that the stored table does not
  // know gets its default.
  const complete = (table: DockTable): DockTable => ({ ...defaultTable, ...table })
  const dockSettings$ = ObservableValue.withOptions(complete(isFramed ? {} : read<DockTable>('tavrikDockSettings')), {
    normalize: middleware,
  })
  // What a link says holds for its list, and is nobody's choice for the others.
  const isOwn = (table: DockTable) => !Object.values(table).some(({ isSetByLink }) => isSetByLink)
  // One entry set by a link holds back the whole table, so the places stored before remain.
  if (!isFramed) keep('tavrikDockSettings', dockSettings$, table => (isOwn(table) ? table : undefined))

  // Unlike the places, widths are read and kept inside a frame too.
  const widths$ = ObservableValue<Widths>({ ...defaultWidths, ...read<Widths>('tavrikWidthPerDockMode') })
  keep('tavrikWidthPerDockMode', widths$, withoutDefaults)
  scope.own(widths$.onChange(debounce(onResized, restingTime)))

  const getDockSettingsForKey = (key: string | undefined) =>
    dockSettingsOf(key, dockSettings$.getValue(), enabledDockModes$.getValue())
  // The answer depends on the table and on the columns offered, so a change of either has to reach
  // the callback.
  const streamDockSettingsForKey: Docks['streamDockSettingsForKey'] = (key, callback) =>
    ObservableValue.stream([dockSettings$, enabledDockModes$], () => callback(getDockSettingsForKey(key)))

  return {
    dockSettings$: dockSettings$.readOnly(),
    enabledDockModes$: enabledDockModes$.readOnly(),
    widthPerDockMode$: widths$.readOnly(),
    dockableDialogsDragInProgress$: dragInProgress$.readOnly(),
    setDockableDialogsDragInProgress: isInProgress => dragInProgress$.setValue(isInProgress),

    getDockSettingsForKey,
    streamDockSettingsForKey,
    streamIsDockedAndOpenForKey: (key, callback) =>
      streamDockSettingsForKey(key, ({ dockMode, isOpen }) => callback(dockMode !== 'none' && isOpen === true)),
    // The count matters only when neither the change nor the table names a place. `entryDetails`
    // has place 0, so moved to another column without a `sortOrder` it goes to the front, whatever
    // the count.
    updateDockSettings: change =>
      dockSettings$.setValue(withDockChange(peek(dockSettings$), change, countDocked(change.dockMode ?? 'none'))),
    setDockSettings: table => dockSettings$.setValue(complete(table)),

    // 0 for `none`, which has no width.
    getWidthForDockMode: dockMode => widths$.getValue()[dockMode] ?? 0,
    setWidthForDockMode: (dockMode, width) => widths$.setValue({ ...peek(widths$), [dockMode]: width }),
  }
}

/**
 * With 500 for `outerRight` and the other three at their defaults, only `outerRight: 500` is left.
 * Columns nobody resized thus follow `defaultWidths`, even when those numbers are changed here.
 */
const withoutDefaults = (widths: Widths) =>
  Object.fromEntries(Object.entries(widths).filter(([mode, width]) => defaultWidths[mode as DockMode] !== width))
