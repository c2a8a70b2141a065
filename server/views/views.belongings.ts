import { defineBelongings } from '../belongings/define-belongings'
import { copyViewsOfList, copyViewsOfWorkspace } from './copy-views'

export default defineBelongings({
  tables: ['listViews', 'listFilters', 'preferredViews', 'workspaceViews', 'columnOrders'],
  entry: 'none',
  list: { copied: copyViewsOfList, moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: copyViewsOfWorkspace, deleted: 'follows' },
})
