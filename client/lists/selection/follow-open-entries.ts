import type { Needs } from '#client/core'

/** The entry that is open is the selected one, whichever screen it is opened beside. */
export function followOpenEntries({ ApplicationEventBus, Injector }: Needs<'ApplicationEventBus' | 'Injector'>): void {
  const getOpenListId = () => Injector.get('CollectionService').getList()?.id
  ApplicationEventBus.on('tavrik-entry-opened', ({ list, listEntry }) => {
    const selected = { listId: list.id, selectedUuids: [listEntry.uuid], isOpened: true }
    const selection = Injector.get('CollectionServiceSelectedEntries')
    Injector.get('CollectionService').setOpenEntry(list.id === getOpenListId() ? listEntry : null)
    if (list.id === getOpenListId()) selection.replaceSelection(selected)
    else selection.replaceSelectionGlobally([selected])
  })
  ApplicationEventBus.on('tavrik-entry-closed', () => {
    const listId = getOpenListId()
    Injector.get('CollectionService').setOpenEntry(null)
    const selection = Injector.get('CollectionServiceSelectedEntries')
    if (listId === undefined) selection.replaceSelectionGlobally()
    else if (selection.isOnlyOpened({ listId })) selection.resetSelection({ listId })
  })
}
