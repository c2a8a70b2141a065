import { configure } from '#client/shell'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'

/** Entries open beside home, workspaces and personal views. */
export default configure(config =>
  config.setInContext('EntryDetailsDialog', ['TavrikUiDialogService'], ({ TavrikUiDialogService }) => async input => {
    const name = isListSomeKindOfTaskList(input.list) ? 'TaskDetailsDialog' : 'EntryDetailsDialog'
    const title = () => input.listEntry.displayString || input.list.name
    return TavrikUiDialogService.createDialog(
      name,
      { ...input, reloadListEntry: false, closeOnStateChange: false },
      { title },
    )
  }),
)
