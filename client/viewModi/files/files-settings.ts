/** How a gallery of files is grouped, ordered and sized, as its saved view keeps it. */
import type { TextKey } from '#client/core'
import type { IconName } from '#client/ui'
import type { FileOrder } from '#contract/files'

export interface FilesSettings {
  /** In pixels: the width asked of a tile. */
  filesPreviewSize?: number
  filesGroupBy?: string | null
  /** Only the first one counts. */
  filesOrderBy?: readonly { key: string; direction: FileOrder['direction'] }[]
}

export interface GroupingOption {
  key: FileOrder['column']
  name: TextKey
  icon: IconName
}
export interface OrderOption extends GroupingOption {
  direction: FileOrder['direction']
}

/** In the order in which they are offered. The first two make sense over several lists only. */
export const groupingOptions: readonly GroupingOption[] = [
  { key: 'workspaceId', name: 'FILES_VIEW.WORKSPACE', icon: 'folder' },
  { key: 'listId', name: 'FILES_VIEW.LIST', icon: 'list-details' },
  { key: 'userDisplayName', name: 'FILES_VIEW.OWNER', icon: 'user' },
  { key: 'type', name: 'FILES_VIEW.TYPE', icon: 'files' },
  { key: 'created_at', name: 'FILES_VIEW.UPLOAD_DATE', icon: 'calendar' },
]
export const groupingOptionsOfList = groupingOptions.slice(2)

export const orderOptions: readonly OrderOption[] = [
  { key: 'created_at', name: 'FILES_VIEW.UPLOAD_DATE', icon: 'calendar', direction: 'desc' },
  { key: 'fileName', name: 'FILES_VIEW.NAME', icon: 'letter-case', direction: 'asc' },
  { key: 'size', name: 'FILES_VIEW.SIZE', icon: 'file-zip', direction: 'asc' },
]

export const usualWidth = 150
export const minFileWidthPx = 60
export const maxFileWidthPx = 400

export const findGrouping = (
  { filesGroupBy }: FilesSettings,
  options: readonly GroupingOption[],
): GroupingOption | null => options.find(({ key }) => key === filesGroupBy) ?? null

export function findOrder({ filesOrderBy }: FilesSettings): OrderOption {
  const [stored] = filesOrderBy ?? []
  const option = orderOptions.find(({ key }) => key === stored?.key)
  return option && stored ? { ...option, direction: stored.direction } : (orderOptions[0] as OrderOption)
}

/** First by group, then as people want them. */
export function sortColumns(groupBy: GroupingOption | null, { key, direction }: OrderOption): FileOrder[] {
  const order = { column: key, direction }
  return groupBy && groupBy.key !== key ? [{ column: groupBy.key, direction: 'asc' }, order] : [order]
}
