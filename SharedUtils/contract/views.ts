/** Saved ways of looking at entries: of a list, of a workspace that holds views, or of a person. */
import type { Stored } from '#contract/lists'
import type { SourceFilter } from '#shared/source-filter'
import type { ListViewType, UserViewType } from '#shared/view-types'

interface SavedView extends Stored {
  userId?: number
  name: string
  description?: string | null
  sortOrder?: number
  /** Settings of single fields stand under their uuids. */
  settings: Record<string, unknown>
}
export interface ListView extends SavedView {
  listId: number
  type: ListViewType
  /** Without it only its maker sees the view. */
  isPublic: boolean
}
/** Gathers entries of many lists. */
export interface UserView extends SavedView {
  type: UserViewType
  settings: Record<string, unknown> & { sourceFilter?: SourceFilter | null }
}
export interface WorkspaceView extends UserView {
  workspaceId: number
}
