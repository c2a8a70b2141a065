/**
 * A list as a board. It is opened by its name, `tavrik-kanban-view`. The ground that it lies on knows nothing of lists:
 * boards of other things use it, too.
 */
import type texts from '#localization/en/viewModi.kanban.json'

export { BoardLayout } from './layout/board-layout'
export {
  type BoardLayoutInputs,
  type BoardLayoutModel,
  type LayoutTrack,
  makeBoardLayout,
} from './layout/make-board-layout'
export { type TrackDragging, trackDragging } from './layout/track-dragging'

declare module '#client/core' {
  interface Texts extends KanbanTexts {}
}
type KanbanTexts = typeof texts
