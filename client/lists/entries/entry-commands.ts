/**
 * What can be done to entries: one table for the card, the selection, the shortcuts and the open entry. Each shows the rows
 * that fit, and a row appears by itself when the dialog behind it exists.
 */
import { isEqual, sortBy, union } from 'es-toolkit'
import { linksFor, readValue } from '#client/controls'
import { type Injector, joinNames, keepTrying, peek, text } from '#client/core'
import { type Dialog, type DialogName, hasDialog, type IconName, type MenuItem } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import { hasAllId, type List, type ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isPaired } from '#shared/elements/elements'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { createUUID } from '#shared/utils/random'
import { nameInSentence } from '../name-in-sentence'

/** The entries that a command is for: those named, or with the flag all that pass the filter but those named. */
export interface EntryChoice {
  list: List
  listElements: readonly ListElement[]
  listEntryUuids: readonly string[]
  selectAll: boolean
  filter: FilterTree | null
  count: number
  /** Where it is a single one that the screen knows. */
  listEntry?: ListEntry
  rights: { canCreate: boolean; canEdit: boolean; canArchive: boolean }
}

/** For the menu of a single entry. */
export const choiceOf = (
  given: Pick<EntryChoice, 'list' | 'listElements' | 'rights'> & { listEntry: ListEntry },
): EntryChoice => ({ ...given, listEntryUuids: [given.listEntry.uuid], selectAll: false, filter: null, count: 1 })

interface EntryCommand {
  icon: IconName
  title(choice: EntryChoice): string
  keys?: string
  isDanger?: true
  isOffered(choice: EntryChoice, injector: Injector): boolean
  /** Rejects when people turn away from its question. */
  run(choice: EntryChoice, injector: Injector): Promise<unknown>
}

const listIdOf = ({ list }: EntryChoice) => list.id
const isLive = ({ listEntry }: EntryChoice) => !listEntry?.deprecated_at
const isOne = ({ count }: EntryChoice) => count === 1
const subentriesFieldOf = ({ listElements }: EntryChoice) =>
  listElements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
const plural = ({ list }: EntryChoice) => nameInSentence(list, 2)
const namesOf = ({ list, count }: EntryChoice) => ({ count, entryName: nameInSentence(list, count) })

const openDialog = (injector: Injector, name: string, input: object): Promise<unknown> =>
  (injector.get('TavrikUiDialogService').createDialog(name as DialogName, input as never) as Dialog<unknown>).open()

const move =
  (copyEntries: boolean) =>
  (choice: EntryChoice, injector: Injector): Promise<unknown> => {
    const { list, filter, selectAll: shouldMoveAll, listEntryUuids } = choice
    return openDialog(injector, 'MoveEntriesDialog', { list, filter, shouldMoveAll, listEntryUuids, copyEntries })
  }
const canLeave = (_: EntryChoice, injector: Injector) =>
  Boolean(injector.get('appConfig').get('supportsMovingEntriesBetweenLists') && hasDialog('MoveEntriesDialog'))

const maxLoaded = 100

/** As many as are loaded at once, in the order in which the screen shows them. */
async function loadEntries(choice: EntryChoice, injector: Injector): Promise<ListEntry[]> {
  const { selectAll, listEntryUuids, filter, count } = choice
  const entries = injector.get('TavrikStore').entries({ listId: listIdOf(choice) })
  const shown = injector.get('CollectionService').getVisibleEntries()
  const places = new Map(shown.map(({ uuid }, place) => [uuid, place]))
  const inOrder = (found: readonly ListEntry[]) => sortBy(found, [({ uuid }) => places.get(uuid) ?? shown.length])
  if (!selectAll) return inOrder(await entries.loadViaUUID({ uuids: [...listEntryUuids] }))
  const leftOut = new Set(listEntryUuids)
  const wanted = shown.filter(({ uuid }) => !leftOut.has(uuid))
  // The screen may hold the beginning only.
  if (wanted.length === count)
    return inOrder(await entries.loadViaUUID({ uuids: wanted.slice(0, maxLoaded).map(({ uuid }) => uuid) }))
  // Left out before the limit counts.
  return inOrder(await entries.load({ filter, excludeListEntryUUIDs: [...listEntryUuids] }))
}
async function resolveUuids(choice: EntryChoice, injector: Injector): Promise<readonly string[]> {
  if (!choice.selectAll) return choice.listEntryUuids
  const leftOut = new Set(choice.listEntryUuids)
  const all = await injector
    .get('TavrikStore')
    .entries({ listId: listIdOf(choice) })
    .loadAll({ filter: choice.filter })
  return all.flatMap(({ uuid }) => (leftOut.has(uuid) ? [] : [uuid]))
}

/** Undo takes back no more than these. */
const maxNamedCopies = 1000

async function duplicate(choice: EntryChoice, injector: Injector): Promise<unknown> {
  const { list, listEntryUuids, selectAll: shouldCopyAll, filter } = choice
  const title = text('LIST_ENTRIES.DUPLICATE')
  if (!isOne(choice)) {
    await injector.get('TavrikConfirmService').confirm({
      title,
      text: text('LIST_ENTRIES.CONFIRM_COPY', { entryNamePlural: plural(choice) }),
      okButtonText: title,
      okButtonClass: 'tavrik-button--primary',
    })
  }
  const store = injector.get('TavrikStore')
  const listEntryUuidMap =
    shouldCopyAll || listEntryUuids.length > maxNamedCopies
      ? undefined
      : Object.fromEntries(listEntryUuids.map(uuid => [uuid, createUUID()]))
  const copying = store.dispatch(
    store.entries({ listId: listIdOf(choice) }).copy({
      listEntryUuids: [...listEntryUuids],
      shouldCopyAll,
      filter,
      ...(listEntryUuidMap && { listEntryUuidMap }),
    }),
  )
  const entryNamePlural = isOne(choice) ? nameInSentence(list) : plural(choice)
  const copies = await injector
    .get('ToastService')
    .createSpinner(copying, { title: text('LIST_ENTRIES.COPYING_ENTRIES', { entryNamePlural }) })
  // What lies below them was copied, too.
  selectCopies(choice, listEntryUuidMap ? Object.values(listEntryUuidMap) : copies.map(({ uuid }) => uuid), injector)
  await followCopy(choice, copies[0], injector)
  const tell = () => tellWhatIsNotCopied(choice, copies, injector)
  await tell().catch(keepTrying(store, tell))
  return copies
}

/** What others refer to an entry with belongs to that one alone where a number is worked out from it. */
async function tellWhatIsNotCopied(
  choice: EntryChoice,
  copies: readonly ListEntry[],
  injector: Injector,
): Promise<void> {
  const mirrors = choice.listElements.filter(isPaired)
  const originals = mirrors.length ? await loadEntries(choice, injector) : []
  const isFilled = (element: ListElement) => (entry: ListEntry) =>
    Boolean(readValue(entry, element, 'references')?.length)
  const left = mirrors.filter(element => originals.some(isFilled(element)) && !copies.some(isFilled(element)))
  if (!left.length) return
  injector.get('ToastService').create({
    title: text('LIST_ENTRIES.NOT_COPIED', { fields: joinNames(left.map(({ name }) => name)) }),
    message: text('LIST_ENTRIES.NOT_COPIED_REASON'),
    timeout: 10_000,
  })
}

/**
 * Whoever copies what is selected goes on with the copies: they look like the originals, and the next change would go into
 * these.
 */
function selectCopies(choice: EntryChoice, selectedUuids: readonly string[], injector: Injector): void {
  const { selectAll, listEntryUuids } = choice
  const selection = injector.get('CollectionServiceSelectedEntries')
  const listId = listIdOf(choice)
  const present = new Set(selection.getSelectedListEntryUuids({ listId }))
  const isStillSelected =
    selection.getSelectAllFlag({ listId }) === selectAll &&
    // While all are selected, what appears is left out, as the copies are.
    (selectAll ? listEntryUuids.every(uuid => present.has(uuid)) : isEqual(present, new Set(listEntryUuids)))
  const isOpened = selection.isOnlyOpened({ listId })
  if (isStillSelected) selection.replaceSelection({ listId, selectedUuids, isOpened })
}

/** The same for the open entry. */
async function followCopy({ listEntry }: EntryChoice, copy: ListEntry | undefined, injector: Injector): Promise<void> {
  const urls = injector.get('TavrikUrlService')
  const { entryAllId } = peek(urls.state$).params
  if (copy && listEntry && entryAllId && hasAllId(listEntry, entryAllId))
    await urls.goToEntryState({ entryAllId: copy.shortId ?? copy.uuid })
}

/** The chosen parent gets them as its last children. Nothing may lie below itself, so their branches are not offered. */
async function chooseParent(choice: EntryChoice, injector: Injector): Promise<unknown> {
  const field = subentriesFieldOf(choice)
  if (field?.id === undefined) return undefined
  const uuids = await resolveUuids(choice, injector)
  const { subentryTerm, filterTree } = makeFilterTreeBuilder(choice)
  const outsideOf = (ancestorUuid: string) =>
    subentryTerm({ elementId: field.id, ancestorUuid, includeAncestor: true, negated: true })
  const parent = (await openDialog(injector, 'SelectReferenceDialog', {
    dialogTitle: text('CHOOSE_PARENT'),
    excludedUUIDs: uuids,
    childList: choice.list,
    childListElements: choice.listElements,
    allowCreation: true,
    filter: filterTree({ terms: uuids.map(outsideOf), baseTree: choice.filter ?? undefined }),
  })) as ListEntry | undefined
  if (!parent) return undefined
  const store = injector.get('TavrikStore')
  const accessor = store.entry({ listId: listIdOf(choice), uuid: parent.uuid })
  // Others may have given it children while people chose.
  const present = await accessor.load()
  const references = union(readValue(present, field, 'references') ?? [], uuids)
  return store.dispatch(accessor.update(linksFor(present, field, { references })))
}

async function archive(choice: EntryChoice, injector: Injector): Promise<unknown> {
  const { list, listElements, listEntryUuids, selectAll: shouldDeleteAll, filter, count } = choice
  return injector
    .get('BulkOperationService')
    .deprecateListEntriesViaFilter({ list, listElements, listEntryUuids, shouldDeleteAll, filter, count })
}

const defineCommands = <const Commands extends Record<string, EntryCommand>>(commands: Commands) => commands

/** In the order of menus. */
export const entryCommands = defineCommands({
  changeValue: {
    icon: 'pencil',
    title: choice => text('ENTRY_COMMANDS.CHANGE_VALUE', namesOf(choice)),
    keys: 'F2',
    isOffered: (choice, injector) =>
      choice.rights.canEdit &&
      isLive(choice) &&
      injector.get('appConfig').get('supportsListEntryBulkActions') &&
      hasDialog('SetValueDialog'),
    run: (_, injector) => injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(),
  },
  duplicate: {
    icon: 'copy',
    title: () => text('LIST_ENTRIES.DUPLICATE'),
    isOffered: choice => choice.rights.canCreate && isLive(choice),
    run: duplicate,
  },
  move: {
    icon: 'arrow-move-right',
    title: choice => text('ENTRY_COMMANDS.MOVE', namesOf(choice)),
    isOffered: (choice, injector) => choice.rights.canArchive && isLive(choice) && canLeave(choice, injector),
    run: move(false),
  },
  copyToList: {
    icon: 'copy-plus',
    title: choice => text('ENTRY_COMMANDS.COPY', namesOf(choice)),
    isOffered: (choice, injector) => isLive(choice) && canLeave(choice, injector),
    run: move(true),
  },
  chooseParent: {
    icon: 'subtask',
    title: () => text('CHOOSE_PARENT'),
    isOffered: choice =>
      choice.rights.canEdit &&
      isLive(choice) &&
      subentriesFieldOf(choice) !== undefined &&
      hasDialog('SelectReferenceDialog'),
    run: chooseParent,
  },
  print: {
    icon: 'printer',
    title: choice => text('ENTRY_COMMANDS.PRINT', namesOf(choice)),
    isOffered: () => hasDialog('PrintEntriesDialog'),
    run: async (choice, injector) =>
      openDialog(injector, 'PrintEntriesDialog', {
        list: choice.list,
        listEntries: await loadEntries(choice, injector),
        total: choice.count,
      }),
  },
  printAsTable: {
    icon: 'table-export',
    title: () => text('ENTRY_COMMANDS.PRINT_AS_TABLE'),
    isOffered: () => hasDialog('ListExportDialog'),
    run: async (choice, injector) =>
      openDialog(injector, 'ListExportDialog', {
        mode: 'PDF',
        list: choice.list,
        filter: null,
        total: choice.count,
        listEntries: await loadEntries(choice, injector),
      }),
  },
  archive: {
    icon: 'archive',
    title: () => text('BUTTONS.DEPRECATE'),
    keys: 'Del',
    isDanger: true,
    isOffered: choice => choice.rights.canArchive && isLive(choice),
    run: archive,
  },
})
export type EntryCommandName = keyof typeof entryCommands

/** Whoever turns away from a question has done nothing, and the shell tells of what failed. */
export function runEntryCommand(name: EntryCommandName, choice: EntryChoice, injector: Injector): Promise<void> {
  return entryCommands[name].run(choice, injector).then(
    () => {},
    reason => {
      if (reason instanceof Error) console.error(reason)
    },
  )
}

/** For a menu or a bar. `getChoice` is asked again when a command is given. */
export function offerEntryCommands(
  getChoice: () => EntryChoice,
  injector: Injector,
  names = Object.keys(entryCommands) as readonly EntryCommandName[],
): (MenuItem & { name: EntryCommandName })[] {
  const choice = getChoice()
  return names.flatMap(name => {
    const { icon, title, isOffered, ...look }: EntryCommand = entryCommands[name]
    if (!isOffered(choice, injector)) return []
    const onPress = () => runEntryCommand(name, getChoice(), injector)
    return [{ name, icon, title: title(choice), keys: look.keys, isDanger: look.isDanger, onPress }]
  })
}
