/*
 * Puts a `printList` function into the context, which opens the export dialog for a list, preset
 * to PDF and to the filter that `CollectionService` gives for that list's id.
 */
import { configure } from '#client/shell'

export default configure(config =>
  config.setInContext(
    'printList',
    ['TavrikUiDialogService', 'CollectionService'],
    ({ TavrikUiDialogService, CollectionService }, { list }) =>
      TavrikUiDialogService.createDialog('ListExportDialog', {
        list,
        mode: 'PDF',
        filter: CollectionService.getSelectableFilter({ listId: list.id }) as never,
      }).open(),
  ),
)
