/** What can be done with an open entry: the commands that every entry has, and those that only make sense here. */
import { readValue, valuesFor } from '#client/controls'
import { nameInSentence, peek, type Scope, ServicesContext, text } from '#client/core'
import { choiceOf, type EntryCommandName, offerEntryCommands } from '#client/lists'
import { dialogAround, isConfirmed, type MenuItems } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { createChecklist } from '../checklists/changes'
import type { DetailsState } from '../details-state'
import { shareEntry } from './share-entry'

const organizing: readonly EntryCommandName[] = ['chooseParent']
const elsewhere: readonly EntryCommandName[] = ['duplicate', 'move', 'copyToList', 'print']

export function makeEntryMenu(scope: Scope, state: DetailsState): () => MenuItems {
  const { list$, listEntry$, allElements$, canUpdate$, canArchive$, canCreate$ } = state
  const store = scope.service('TavrikStore')
  const confirm = scope.service('TavrikConfirmService')
  const $dialog = dialogAround(scope)
  const injector = scope.find(ServicesContext)
  if (!injector) throw new Error('The menu of an entry needs services')
  const accessor = () => store.entry({ listId: peek(listEntry$).listId, uuid: peek(listEntry$).uuid })

  const getChoice = () =>
    choiceOf({
      list: peek(list$),
      listElements: peek(allElements$),
      listEntry: peek(listEntry$),
      rights: { canCreate: peek(canCreate$), canEdit: peek(canUpdate$), canArchive: peek(canArchive$) },
    })

  /** A yes or no that the entry keeps in the values of a field of this type. */
  function flag(type: FieldTypeName, key: 'milestone' | 'connected', title: string, icon: 'diamonds' | 'list-tree') {
    const element = allElements$
      .getValue()
      .find(({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName[type].id)
    if (!element || !canUpdate$.getValue()) return false
    const isSet = Boolean(readValue(listEntry$.getValue(), element, key))
    const toggle = () => void store.dispatch(accessor().update(valuesFor(element, { [key]: !isSet })))
    return { title, icon, isSelected: isSet, onPress: toggle }
  }
  async function deleteEntry(): Promise<void> {
    const names = { entryName: nameInSentence(peek(list$)) }
    const question = {
      title: text('ENTRY_DELETE_CONFIRMATION.TITLE', names),
      text: text('ENTRY_DELETE_CONFIRMATION.TEXT', names),
    }
    if (!(await isConfirmed(confirm.confirmDelete(question)))) return
    const entry = accessor()
    await $dialog?.cancel('entry deleted')
    await store.dispatch(entry.delete())
  }

  return () => {
    const isArchived = Boolean(listEntry$.getValue().deprecated_at)
    const canArchive = canArchive$.getValue()
    const share = { title: text('ENTRY_DETAILS.SHARE'), icon: 'link', onPress: () => shareEntry(scope, state) } as const
    if (isArchived)
      return [
        canArchive && {
          title: text('ENTRY_DETAILS.RESTORE'),
          icon: 'restore',
          onPress: () => void store.dispatch(accessor().restore()),
        },
        share,
        ...offerEntryCommands(getChoice, injector, ['print']),
        'line',
        canArchive && {
          title: text('BUTTONS.DELETE'),
          icon: 'trash',
          isDanger: true,
          onPress: () => void deleteEntry(),
        },
      ]
    return [
      share,
      canUpdate$.getValue() && {
        title: text('ENTRY_DETAILS.NEW_CHECKLIST'),
        icon: 'list-check',
        onPress: () => void createChecklist(scope, peek(listEntry$)),
      },
      ...offerEntryCommands(getChoice, injector, organizing),
      flag('Dependencies', 'milestone', text('ENTRY_DETAILS.MILESTONE'), 'diamonds'),
      flag('Subentries', 'connected', text('ENTRY_DETAILS.CONNECTED'), 'list-tree'),
      'line',
      ...offerEntryCommands(getChoice, injector, elsewhere),
      'line',
      ...offerEntryCommands(getChoice, injector, ['archive']),
    ]
  }
}
