export type { Range, Visible } from './axis'
export { type Viewport, VirtualScrollerLogic, type VirtualScrollerParameters } from './virtual-scroller-logic'
