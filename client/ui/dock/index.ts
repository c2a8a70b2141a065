export { DockColumn } from './dock-column'
export type { DockMode, DockSettings } from './dock-settings'
export { DraggableEdge } from './draggable-edge'
