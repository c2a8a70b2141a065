export type { Visible } from './axis'
export { nativeScrolling } from './native-scrolling'
export { VirtualRows } from './virtual-rows'
export { type Viewport, VirtualScrollerLogic, type VirtualScrollerParameters } from './virtual-scroller-logic'
