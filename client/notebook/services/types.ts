/**
 * The services of the open notebook. They lie in the lazy module "tavrik.quillbrook", which the notebook's screen loads
 * before it shows anything: below it, also in areas further down, `scope.service(…)` finds them. A test loads them by
 * `application.get('tavrikLazyLoad').load('tavrik.quillbrook')`.
 */
import type { Observable, ObservableValue } from '#client/core'
import type { EndedText, Load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { NotebookElements, NotebookKeys } from '#shared/notebook/fields'
import type * as references from '#shared/notebook/references'
import type { Reference } from '#shared/notebook/references'

/** Worked out for those that are asked for: a notebook can have thousands. */
export interface Lookup<T> {
  get(uuid: string): T | undefined
}

export interface QuillbrookCurrentNotebookService {
  /** The notebook to which the open list belongs. */
  selectedWorkspace$: Observable<Workspace | undefined>
  notesList$: Observable<List | undefined>
  permissions$: Observable<NotebookPermissions>
}
export interface NotebookPermissions {
  notesList: {
    /** Absent for whoever only reads. */
    access?: object
    updateListEntries: boolean
    deprecateListEntries: boolean
  }
}

export interface QuillbrookEntriesService {
  /** Whether all pages and blocks are there. */
  loading$: Observable<Load<true> | undefined>
  elements$: Observable<NotebookElements>
  keys$: Observable<NotebookKeys>
  pages$: Observable<readonly ListEntry[]>
  /** Each page, followed by its blocks as they are read. */
  connectedListEntries$: Observable<readonly ListEntry[]>
  connectedListEntriesByUuid$: Observable<ReadonlyMap<string, ListEntry>>
  /** By uuid: the uuids of everything below, in the outline's order. */
  descendentsPerEntry$: Observable<Lookup<readonly string[]>>
  taskList$: Observable<List | undefined>
  taskListElements$: Observable<readonly ListElement[]>
  taskListEntriesByUuid$: Observable<ReadonlyMap<string, ListEntry>>
  filesElement$: Observable<ListElement | undefined>
  selfReferencingElement$: Observable<ListElement | undefined>
  taskElement$: Observable<ListElement | undefined>
  openTasksCountPerConnectedEntryIncludingDescendents$: Observable<Lookup<number>>
  notificationCountPerEntryIncludingDescendents$: Observable<Lookup<number>>

  /** Without regard to case and to blanks around. */
  findPageByTitle(title: string): ListEntry | undefined
  findTaskTitle(uuid: string): string | undefined
  /** For `<Html>`, which sanitizes. A render that asks follows what the text refers to. */
  getHtmlTitleForListEntry(given: HtmlTitleRequest): string
  /** In one line, without markup, with what it refers to by name. */
  plainTextOf(entry: ListEntry): string
  deprecateListEntries(given: { listId: number; listEntryUuids: readonly string[] }): Promise<unknown>
  deprecateListEntry(given: { listId: number; uuid: string; transactionId?: string }): Promise<unknown>
}
export interface HtmlTitleRequest {
  listEntry: ListEntry
  showPlaceholderForUntitled?: boolean
  renderLinks?: boolean
  renderMarkdown?: boolean
  renderLatex?: boolean
  highlightTerms?: readonly string[]
}

type References = Pick<
  typeof references,
  | 'isUUID'
  | 'matchPartialActionForAutocomplete'
  | 'matchPartialPageNameForAutocomplete'
  | 'matchPartialBlockNameForAutocomplete'
  | 'matchPartialTaskNameForAutocomplete'
  | 'replaceTaskReferences'
  | 'replacePageReferences'
  | 'getDefaultSyntaxForPageReference'
  | 'getSyntaxForPageReferenceWithoutHashtag'
  | 'getSyntaxForAlias'
>
/** How references are written. All of it is pure, and lies in `#shared/notebook/references`. */
export interface OutlineService extends References {
  /** Makes references of the places where the entry's text names the other one. */
  replaceDisplayStringWithReference(given: {
    listEntry: ListEntry
    listEntryToReference: ListEntry
    transactionId?: string
  }): Promise<void>
  /** The text without markup, with pages, blocks and tasks by their names. */
  getPlainDisplayStringForEntry(given: { entry: ListEntry }): string
  parseReferences(text: string): Reference[]
}

export interface QuillbrookDockedSidebarService {
  /** Beside the open page, the last one first. */
  entryUuids$: Observable<readonly string[]>
  /** Shows a page or block there; phones open it instead. */
  addEntryToSidebar(uuid: string): void
  removeEntryFromSidebar(uuid: string): void
}

export interface QuillbrookTypingAheadService {
  /** From now on it takes what is typed. */
  hold(): void
  /** What was typed since: each text with the key that ended it, and the last one with none. */
  take(): readonly EndedText[]
  /** The first line alone. */
  takeTitle(): string
  /** No page comes: it is offered to whoever typed it. */
  giveUp(): void
}

export interface QuillbrookPageExpirationService {
  /** Notes that somebody has confirmed now what the pages say. */
  verifyContentOfListEntries(given: {
    listEntryUuids: readonly string[]
    contentVerifiedAtElement: ListElement
  }): Promise<unknown>
}

export interface QuillbrookSearchService {
  queryString$: ObservableValue<string>
}

declare module '#client/core' {
  interface Services {
    QuillbrookCurrentNotebookService: QuillbrookCurrentNotebookService
    QuillbrookEntriesService: QuillbrookEntriesService
    OutlineService: OutlineService
    QuillbrookDockedSidebarService: QuillbrookDockedSidebarService
    QuillbrookPageExpirationService: QuillbrookPageExpirationService
    QuillbrookTypingAheadService: QuillbrookTypingAheadService
    QuillbrookSearchService: QuillbrookSearchService
  }
}
