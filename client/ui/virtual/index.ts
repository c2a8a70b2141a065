export type { FewSizes, VisibleRanges } from './axis'
export { DataAdapter, type DataAdapterOptions, type LoadedRange, type LoadedRows } from './data-adapter'
export { type HeldPosition, holdPosition } from './held-position'
export {
  makeVirtualScroller,
  type ScrollTo,
  type VirtualScrollerModel,
  type VirtualScrollerOptions,
} from './make-virtual-scroller'
export { nativeScrolling } from './native-scrolling'
export {
  type DraggedRows,
  type RowDragOptions,
  type RowDrags,
  type RowDrop,
  type RowDropPlace,
  type RowTarget,
  rowDrags,
} from './row-drags'
export { findRowNear, type HeldRow, type RowSource, rowsOf, withHeldRow } from './row-source'
export { type RowMeasuring, rowKeyAround, VirtualRows } from './virtual-rows'
export { VirtualScroller } from './virtual-scroller'
export { type Viewport, VirtualScrollerLogic, type VirtualScrollerParameters } from './virtual-scroller-logic'
