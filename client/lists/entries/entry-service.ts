/** `EntryService`: which dialog shows an entry, which one makes a new one, and what people are asked before entries go. */
import {
  type Injector,
  nameInSentence,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { withoutSearch } from '#client/filters'
import { type Dialog, type DialogName, hasDialog } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'

export type EntryService = ReturnType<typeof makeEntryService>

declare module '#client/core' {
  interface Services {
    EntryService: EntryService
  }
}

export interface EntryDetailsRequest {
  list: List
  listEntry: ListEntry
  /** False shows the given record as it is. */
  reloadListEntry?: boolean
  /** The comment to which the chat begins an answer. */
  replyToActivity?: Activity | null
  scrollDownInitially?: boolean
  /** Whoever has just made it types its title at once. */
  beginsWithTitle?: boolean
}

export interface NewEntryRequest {
  list$?: Observable<List>
  list?: List
  listId?: number
  /** Without them they are loaded. */
  listElements$?: Observable<readonly ListElement[]>
  listElements?: readonly ListElement[]
  entryPrototype?: NewEntry
  /** The new entry begins with values that it lets pass. */
  filterTree?: FilterTree | null
}

interface ReferencesQuestion {
  list: List
  listEntriesTotal?: number
  referencesTotal?: number
}

const keepsDetailsOpen = '[keep-entry-details-open-on-click], [tavrik-ui-dialog-toggle]'

/** The first that this client has. */
const detailsDialogsFor = (list: List): readonly DialogName[] =>
  isListSomeKindOfTaskList(list) ? ['TaskDetailsDialog', 'EntryDetailsDialog'] : ['EntryDetailsDialog']

function nameReferences(total: number | undefined) {
  if (total === undefined) return 'UNKNOWN_REFERENCES'
  return total === 1 ? 'SINGLE_REFERENCE' : 'MULTIPLE_REFERENCES'
}

export function makeEntryService(injector: Injector) {
  const appConfig = injector.get('appConfig')

  /** Opens nothing yet. */
  async function getEntryDetailsDialog(request: EntryDetailsRequest): Promise<Dialog<unknown>> {
    const name = detailsDialogsFor(request.list).find(hasDialog)
    if (!name) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
    const { list, listEntry } = request
    // Phones open their keyboard only for a field that people touch.
    const beginsWithTitle = request.beginsWithTitle === true && !tavrikIsOnMobile
    // Its head shows the list. Whoever hears the page is told of the entry.
    const title = () => listEntry.displayString || list.name
    return injector
      .get('TavrikUiDialogService')
      .createDialog(name as DialogName, { ...request, beginsWithTitle } as never, {
        title,
        bringsField: beginsWithTitle,
      }) as Dialog<unknown>
  }

  async function getCreateEntryDialogForList(request: NewEntryRequest): Promise<Dialog<unknown>> {
    const { listElements, entryPrototype = {} } = request
    const filter = withoutSearch(request.filterTree ?? {})
    const store = injector.get('TavrikStore')
    const listId = request.listId ?? request.list?.id ?? (request.list$ && peek(request.list$).id)
    if (listId === undefined) throw new Error('getCreateEntryDialogForList: list$, list or listId is required')
    const [list$, listElements$, prototype] = await Promise.all([
      request.list$ ?? ObservableValue(request.list ?? (await store.list({ id: listId }).load())),
      request.listElements$ ?? ObservableValue(listElements ?? (await store.elements({ listId }).load())),
      filter
        ? store.entries({ listId }).tryToMatchFilter({
            listEntry: entryPrototype,
            filter,
            userId: injector.get('AuthenticationService').getCurrentUserId(),
          })
        : entryPrototype,
    ])
    const dialog = appConfig.getInContext('getCreateEntryDialogForList', {
      list$,
      listElements$,
      entryPrototype: prototype,
    })
    if (!dialog) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
    return dialog
  }

  return {
    getEntryDetailsDialog,
    openEntryModal: async (request: EntryDetailsRequest): Promise<unknown> =>
      (await getEntryDetailsDialog({ reloadListEntry: true, replyToActivity: null, ...request })).open(),

    /** True: the entries also leave the fields that refer to them. Rejects when people turn away from the question. */
    async openDeprecationConfirmationForEntriesContainingReferences(question: ReferencesQuestion): Promise<boolean> {
      const { list, listEntriesTotal = 1, referencesTotal } = question
      const name = nameInSentence(list, listEntriesTotal)
      const entries = listEntriesTotal === 1 ? 'SINGLE_ENTRY' : 'PLURAL_ENTRIES'
      const references = nameReferences(referencesTotal)
      const words = 'LIST_ENTRIES.REMOVE_REFERENCES_CONFIRMATION'
      const answer = await injector.get('TavrikConfirmService').confirm({
        title: text(`${words}.TITLE`),
        text: [
          text(`${words}.${entries}_${references}`, {
            entryName: name,
            entryNamePlural: name,
            count: referencesTotal ?? 0,
          }),
          text(`${words}.BOTH_SIDES`),
        ].join(' '),
        // The first answer loses nothing.
        okButtonText: text(`${words}.KEEP_REFERENCES`),
        okButtonClass: 'tavrik-button--primary',
        otherButtonText: text(`${words}.REMOVE_REFERENCES`),
        showCancelButton: true,
      })
      return answer === 'other'
    },

    /** What was clicked may be gone from the page by now. */
    shouldCloseEntryDetailsOnClickOutsideInInlineMode: ({ event }: { event: Event }): boolean =>
      !event.defaultPrevented &&
      !event.composedPath().some(target => target instanceof Element && target.matches(keepsDetailsOpen)),

    /** Rather than in the views themselves. */
    useDialogForCreationOfEntriesInList: ({ list }: { list: List }): boolean =>
      appConfig.getInContext('useDialogForCreationOfEntriesInList', { list }) ?? false,
    getCreateEntryDialogForList,
    openCreateEntryDialogForList: async (request: NewEntryRequest): Promise<unknown> =>
      (await getCreateEntryDialogForList(request)).open(),
  }
}
