export {
  doubleClick,
  longClick,
  onClickOutside,
} from './clicks'
export { DragAndDropEvents, type DragStart } from './drag-and-drop-events'
export { lazyHref } from './href'
export { listenDuringPress } from './listen-during-press'
