/** What the views of a list share: the tree that its entries can form, and columns of cards. */
import type texts from '#localization/en/viewModi.framework.json'

export { AddItemControl } from './add-line/add-item-control'
export { appearInSteps } from './appear-in-steps'
export {
  type CellAddress,
  type CellLayout,
  type CellRange,
  cellBelow,
  cellBeside,
  firstCell,
  isRange,
  keysInRange,
  moveSelection,
  oneCell,
  rangeIndexes,
} from './cells/cell-selection'
export { emptyValues, pickValues } from './cells/picked-values'
export { listenForCardShortcuts } from './column/card-shortcuts'
export {
  type ColumnGroup,
  type ColumnRow,
  columnRows,
  contentOfGroups,
  entriesBetween,
  rowsOfEntries,
} from './column/column-rows'
export { type EntryColumn, type EntryColumnSource, openEntryColumn } from './column/entry-column'
export { fixedColumn } from './column/fixed-column'
export { EntryOfRow, FailedLoad, ScrollableBadges } from './column/scrollable-badges'
export { dependsOnField } from './dependent-views/depends-on-field'
export { ElementDependentViews } from './dependent-views/element-dependent-views'
export { openMarkedEntries, openMarkedTree, splitByTree } from './marked-entries'
export { cardDrags } from './moving/card-drags'
export { listTargets } from './moving/list-targets'
export { explainSorting, isInManualOrder } from './moving/manual-order'
export { EntryPanel } from './panel/entry-panel'
export { openPanelAsLinkSays } from './panel/panel-of-link'
export { roomForPanel } from './panel/room-for-panel'
export { followPlanned, type PlannedQuestion } from './planned-entries'
export { reloadInTurn, whenAnswered } from './reload-in-turn'
export { type CardLook, CardSettings, cardLookOf } from './settings/card-settings'
export { LineSettings, lineLook } from './settings/line-settings'
export { connectEntries, placeAtEnd } from './subentries/connect-entries'
export { foldAllItems } from './subentries/fold-all-items'
export { HiddenLevels } from './subentries/hidden-levels'
export { SubentriesDragAndDrop } from './subentries/subentries-drag-and-drop'
export { SubentriesLogic } from './subentries/subentries-logic'
export { SubentriesToggle } from './subentries/subentries-toggle'

declare module '#client/core' {
  interface Texts extends FrameworkTexts {}
}
type FrameworkTexts = typeof texts
