export { longClick } from './clicks'
export { DragAndDropEvents, type DragStart } from './drag-and-drop-events'
export { listenDuringPress } from './listen-during-press'
export { restingPress } from './resting-press'
