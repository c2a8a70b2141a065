import { configure } from '#client/shell'
import { findDialog } from '#client/ui'

export default configure(config =>
  config.setInContext(
    'printList',
    ['Injector', 'CollectionService', 'ListActionsService'],
    ({ Injector, CollectionService, ListActionsService }, { list }) => {
      const dialog = findDialog(Injector, 'ListExportDialog')
      if (!dialog) return ListActionsService.printWithCurrentFilterAndOrder({ list })
      return dialog({ list, mode: 'PDF', filter: CollectionService.getFilterFor({ listId: list.id }) }).open()
    },
  ),
)
