/**
 * The actions beside a card that is being renamed. What can also be done to a selection comes from the table of entry
 * commands; here stands what makes sense for a single entry.
 */
import { linksFor, readValue } from '#client/controls'
import { type Injector, text } from '#client/core'
import { MODI, narrowFilter } from '#client/filters'
import { isConfirmed, type MenuItem, type MenuItems } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { archiveEntries } from '../entries/archive-entries'
import { choiceOf, type EntryChoice, type EntryCommandName, offerEntryCommands } from '../entries/entry-commands'
import { nameInSentence } from '../name-in-sentence'
import { getDisplayStringContainer } from '../open-list/entry-helpers'
import type { UserTagsService } from '../tags/user-tags-service'

export interface CardMenuContext {
  injector: Injector
  list: List
  listElements: readonly ListElement[]
  entry: ListEntry
  rights: EntryChoice['rights']
  /** Absent until that is known. */
  following?: { isFollowed: boolean; toggle(): Promise<unknown> }
  tags?: UserTagsService
}

export function drawCardMenu(context: CardMenuContext): MenuItems {
  const { injector, list, listElements, entry, rights } = context
  const choice = choiceOf({ list, listElements, rights, listEntry: entry })
  const shared = (...names: EntryCommandName[]) => offerEntryCommands(() => choice, injector, names)
  return [
    tagItem(context),
    followItem(context),
    ...subentriesItems(context),
    'line',
    ...shared('duplicate', 'move', 'copyToList'),
    'line',
    ...removalItems(context),
  ]
}

const storeOf = ({ injector, entry: { listId, uuid } }: CardMenuContext) => {
  const store = injector.get('TavrikStore')
  return { store, accessor: store.entry({ listId, uuid }) }
}

function tagItem({ injector, tags, entry }: CardMenuContext): MenuItem | false {
  if (!tags?.isEnabled() || entry.id === undefined) return false
  if (!tags.getSettings().multiple) {
    const isTagged = tags.getTagsForListEntry(entry).length > 0
    const title = isTagged ? text('CARD.REMOVE_TAG') : text('CARD.ADD_TAG')
    return { title, icon: isTagged ? 'star-filled' : 'star', onPress: () => void tags.toggleSingleModeTag(entry) }
  }
  const show = () =>
    injector
      .get('TavrikUiDialogService')
      .show('UserTagsDialog', { listEntry: entry, showAddonOptionsButton: false }, { size: 'small' })
  return { title: text('CARD.TAGS'), icon: 'star', onPress: () => void show() }
}

function followItem({ following, entry }: CardMenuContext): MenuItem | false {
  if (!following || entry.deprecated_at) return false
  const { isFollowed, toggle } = following
  return {
    title: isFollowed ? text('CARD.UNFOLLOW') : text('CARD.FOLLOW'),
    icon: isFollowed ? 'bell-off' : 'bell',
    onPress: () => void toggle(),
    staysOpen: true,
  }
}

/** Only where the entry's list is the one on the screen. */
function subentriesItems(context: CardMenuContext): (MenuItem | false)[] {
  const { injector, list, entry, rights } = context
  const selection = injector.get('CollectionServiceSelectedEntries')
  const collection = injector.get('CollectionService')
  const isOpen = collection.getList()?.id === list.id
  const element = collection
    .getElements()
    ?.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
  if (!isOpen || !element) return []
  // The entry itself is selected while it is open.
  const isSelected = selection.isListEntrySelected({ listId: entry.listId, listEntryUuid: entry.uuid })
  const count = selection.countSelectedListEntries({ listId: entry.listId }) - Number(isSelected)
  return [
    Boolean(readValue(entry, element, 'references')?.length) && {
      title: text('CARD.SHOW_WITH_SUBENTRIES', { field: element.name }),
      icon: 'list-tree',
      onPress: () => showWithSubentries(context, element),
    },
    count > 0 &&
      rights.canEdit && {
        title: text('CARD.ADD_SELECTED_AS_SUBENTRIES', { count }),
        icon: 'subtask',
        onPress: () => void addSelectedAsSubentries(context, element),
      },
  ]
}

function showWithSubentries({ injector, listElements, entry }: CardMenuContext, element: ListElement): void {
  const collection = injector.get('CollectionService')
  const filter = collection.getFilter()
  if (!filter) return
  const branch = { modus: MODI.EQUALS, ancestorUuid: entry.uuid, includeAncestor: true, active: true }
  collection.setFilter(narrowFilter(filter, listElements, next => void Object.assign(next.addTerm(element), branch)))
}

async function addSelectedAsSubentries(context: CardMenuContext, element: ListElement): Promise<void> {
  const { injector, list, entry } = context
  const { store, accessor } = storeOf(context)
  const selection = injector.get('CollectionServiceSelectedEntries')
  const selected = await selection.resolveSelectedListEntryUuids({ listId: entry.listId })
  // As it is now: others may have given it subentries since the card was opened.
  const present = await accessor.load()
  // Nothing can lie below itself.
  const barred = new Set([entry.uuid, ...(readValue(present, element, 'parents') ?? [])])
  const added = selected.filter(uuid => !barred.has(uuid))
  const references = [...new Set([...(readValue(present, element, 'references') ?? []), ...added])]
  await store.dispatch(accessor.update(linksFor(present, element, { references })))
  selection.resetSelection({ listId: entry.listId })
  const { displayString } = getDisplayStringContainer(entry.displayString, entry.id, { list, maxLength: 100 })
  const words = text('ADDDED_SELECTION_AS_SUBENTRIES_SUCCESS', { count: added.length, entry: displayString })
  injector.get('ToastService').success(words)
}

function removalItems(context: CardMenuContext): (MenuItem | false)[] {
  const { entry, rights } = context
  if (!rights.canArchive) return []
  const { store, accessor } = storeOf(context)
  return [
    entry.deprecated_at
      ? { title: text('CARD.RESTORE'), icon: 'archive-off', onPress: () => void store.dispatch(accessor.restore()) }
      : {
          title: text('BUTTONS.DEPRECATE'),
          icon: 'archive',
          onPress: () => void archiveEntries(context.injector, context.list, [entry]),
        },
    { title: text('BUTTONS.DELETE'), icon: 'trash', isDanger: true, onPress: () => void remove(context) },
  ]
}

async function remove(context: CardMenuContext): Promise<void> {
  const names = { entryName: nameInSentence(context.list) }
  const question = context.injector.get('TavrikConfirmService').confirmDelete({
    title: text('ENTRY_DELETE_CONFIRMATION.TITLE', names),
    text: text('ENTRY_DELETE_CONFIRMATION.TEXT', names),
  })
  if (!(await isConfirmed(question))) return
  const { store, accessor } = storeOf(context)
  // Only what is archived can be deleted.
  if (!context.entry.deprecated_at) await store.dispatch(accessor.deprecate({}))
  await store.dispatch(accessor.delete())
}
