/** Everything that a query finds, by kind. */
import { uniqBy } from 'es-toolkit'

import {
  allIdOf,
  anyStringMatches,
  findService,
  ignoreCancel,
  keepTrying,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  text,
} from '#client/core'
import { followFieldsOfLists } from '#client/personal-views'
import {
  Avatar,
  faceOf,
  type Gaps,
  Icon,
  openUnderNotice,
  type PartialResult,
  partialResult,
  ResourceIcon,
} from '#client/ui'
import type { Activity } from '#contract/activities'
import type { StoredDocument } from '#contract/documents'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { withoutMovedOriginals } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import {
  isListDatabase,
  isListNotesList,
  isListProject,
  isListSomeKindOfAgencyList,
  isListSomeKindOfTaskList,
  isListTaskList,
  isWorkspaceFolder,
  isWorkspaceGroupChat,
  isWorkspaceNotebook,
  isWorkspaceViewContainer,
} from '#shared/lists/resource-types'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { isConnected } from '#shared/notebook/outline'
import { nameFromText } from '#shared/notebook/plain-text'
import { nameWithFolder } from '#shared/places/names'
import { toSearchPattern } from '#shared/search/searched-text'
import { type EntrySection, restOfTyping, type SearchSource, searchEntries } from './entry-section'
import { findPlaces, type PlaceOrder } from './find-places'
import { findText } from './find-text'
import type { Result, Section } from './results'
import type { TabId } from './tabs'

interface Question {
  /** As it is typed. */
  query$: Observable<string>
  tab$: Observable<TabId>
  order$: Observable<PlaceOrder | null>
  /** What narrows the entries of a list; a list without an answer is not searched. */
  filterFor: (list: List) => FilterTree | null | undefined
  tabs: readonly TabId[]
  close: () => void
}

/** Of the search. */
const maxClosingFrames = 60

/** Unless people are at work elsewhere by then. */
async function focusScreen(): Promise<void> {
  const isIn = (selector: string) => document.activeElement?.closest(selector)
  // A dialog keeps the focus until it is gone, and gives it back.
  for (let frame = 0; frame < maxClosingFrames && (frame === 0 || isIn('.tavrik-ui-dialog')); frame++)
    await new Promise(requestAnimationFrame)
  const screen = document.querySelector<HTMLElement>('main')
  if (!screen || isIn('main, .tavrik-ui-dialog, .tavrik-docked-chat')) return
  screen.tabIndex = -1
  screen.focus({ preventScroll: true })
}

/** So many of a kind are shown, and so many more when asked. */
const [first, step] = [10, 50]
/** In milliseconds. */
const restOfDrawing = 100

/** Begins close before what was found, with a whole word where there are spaces. */
function cutAround(content: string, found: number): string {
  if (found <= 30) return content.slice(0, found + 200)
  const space = content.slice(found - 30, found).search(/\s/)
  return `…${content.slice(found - 30 + space + 1, found + 200)}`
}

export function findResources(scope: Scope, { query$, tab$, order$, filterFor, tabs, close }: Question) {
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const dates = scope.service('DateControlService')
  const { getActivityUser } = scope.service('TavrikActivityService')
  const { getListName, getWorkspaceName } = scope.service('SharedAppLogic')
  const { lists$, workspaces$, listsById$, workspacesById$ } = cache
  const rested$ = scope.DebouncedObservableValue(query$, restOfDrawing)
  const shows = (id: TabId) => tabs.includes(id) && [id, 'all'].includes(tab$.getValue())

  const entriesOf = (id: TabId, isKind: (list: List) => boolean): EntrySection =>
    searchEntries(scope, {
      query$: rested$,
      isShown$: scope.ComputedObservableValue(() => shows(id)),
      sources$: scope.ComputedObservableValue((): SearchSource[] => {
        const order = order$.getValue()
        return lists$
          .getValue()
          .filter(isKind)
          .flatMap(list => {
            const filter = filterFor(list)
            return filter === undefined ? [] : { listId: list.id, filter, ...(order && { orderBy: [order] as const }) }
          })
      }),
    })
  const tasks = entriesOf('tasks', isListSomeKindOfTaskList)
  const databaseEntries = entriesOf('databases', isListDatabase)
  const agencyEntries = entriesOf('agency', isListSomeKindOfAgencyList)
  const notes = entriesOf('notebooks', isListNotesList)
  const entrySearches = [tasks, databaseEntries, agencyEntries, notes]
  const fieldsOfNotes$ = followFieldsOfLists(
    scope,
    scope.DistinctObservableValue(() =>
      (tabs.includes('notebooks') ? lists$.getValue().filter(isListNotesList) : []).map(({ id }) => id),
    ),
  )

  /**
   * Null while there is nothing to ask; an answer for other words than the present ones is dropped. With `isAskedAtOnce`
   * the empty text finds them all.
   */
  function ask<T>(
    ids: readonly TabId[],
    wait: number,
    load: (query: string) => Promise<{ found: readonly T[]; missingListIds?: readonly number[] | undefined }>,
    isAskedAtOnce = false,
  ) {
    const found$ = ObservableValue<PartialResult<readonly T[]> | null>(null)
    const loading$ = ObservableValue(false)
    const hasFailed$ = ObservableValue(false)
    const wanted$ = scope.ComputedObservableValue(() =>
      ids.some(shows) && (isAskedAtOnce || rested$.getValue()) ? rested$.getValue() : null,
    )
    /** What gets lost is asked for again, for as long as the same words stand there. */
    const search = keepTrying(scope, async () => {
      const query = peek(wanted$)
      if (query === null) return
      const isCurrent = () => !scope.isEnded && peek(wanted$) === query
      const answer = await load(query).catch(reason => {
        if (isCurrent()) {
          hasFailed$.setValue(true)
          loading$.setValue(false)
        }
        throw reason
      })
      if (!isCurrent()) return
      const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
      const missing = (answer.missingListIds ?? []).map(listId => ({ listId, error }))
      hasFailed$.setValue(false)
      found$.setValue(partialResult(answer.found, { missing, retry: search }))
      loading$.setValue(false)
    })
    let stopWaiting = () => {}
    scope.own(
      wanted$.stream(query => {
        stopWaiting()
        loading$.setValue(query !== null)
        hasFailed$.setValue(false)
        if (query === null) return found$.setValue(null)
        stopWaiting = scope.after(wait, search)
      }),
    )
    return { found$, loading$, hasFailed$ }
  }
  const comments = ask<Activity>(['chats', 'comments'], restOfTyping, async query => {
    const question = { loadFromCache: true, filter: activityTypes.FILTER.COMMENTS, query, limit: 30 }
    const { activities, missingListIds } = await store.currentUser().loadActivities(question as never)
    return { found: withoutMovedOriginals(activities), missingListIds }
  })
  const members = ask<User>(
    ['chats'],
    0,
    async query => ({ found: await store.users().search({ query, includeSelf: false }) }),
    true,
  )

  const documents$ = scope.AsyncComputedObservableValue(
    [],
    async () => (tabs.includes('documents') ? store.getDocuments() : []),
    [] as readonly StoredDocument[],
  )

  const limits$ = ObservableValue<Partial<Record<string, number>>>({})
  const more = (key: string, load: () => unknown): Result => ({
    key: `more-${key}`,
    sign: <Icon name="chevron-down" />,
    title: text('SEARCH.MORE'),
    isMore: true,
    open: () => void load(),
  })
  /** The first of them, with a line for more. */
  function section<T>(
    key: string,
    title: string,
    id: TabId,
    find: () => readonly T[],
    draw: (found: T) => Result,
  ): Section {
    const found = shows(id) ? find() : []
    const limit = limits$.getValue()[key] ?? first
    const results = found.slice(0, limit).map(draw)
    const rest = found.length > limit && more(key, () => limits$.setValue({ ...peek(limits$), [key]: limit + step }))
    return { key, title, results: rest ? [...results, rest] : results }
  }
  const entrySection = (
    key: string,
    title: string,
    { entries$, canLoadMore$, loadMore }: EntrySection,
    draw: (entry: ListEntry) => Result | [] = drawEntry,
  ): Section => {
    const results = (openUnderNotice(entries$.getValue()) ?? []).flatMap(draw)
    return { key, title, results: canLoadMore$.getValue() ? [...results, more(key, loadMore)] : results }
  }

  const nameWorkspace = (id: number | null | undefined) => {
    const workspace = workspacesById$.getValue()[id ?? Number.NaN]
    return workspace && getWorkspaceName(workspace)
  }
  const namePath = (...names: (string | undefined)[]) => names.filter(Boolean).join(' / ')
  function openPlace(go: () => Promise<unknown>): void {
    close()
    void go()
  }
  /** People go on there, and not at the button that had opened the search. */
  const openScreen = (go: () => Promise<unknown>) => openPlace(() => go().then(focusScreen))
  const drawList = (list: List): Result => ({
    key: list.uuid,
    sign: <ResourceIcon resource={list} resourceType="list" size="bare" />,
    title: list.name,
    text: textOf(list),
    where: nameWorkspace(list.workspaceId),
    open: () => openScreen(() => urls.goToListState({ listShortId: allIdOf(list) })),
  })
  const drawWorkspace = (workspace: Workspace): Result => ({
    key: workspace.uuid,
    sign: <ResourceIcon resource={workspace} resourceType="workspace" size="bare" />,
    title: getWorkspaceName(workspace),
    text: textOf(workspace),
    where: nameWorkspace(workspace.parentWorkspaceId),
    open: () => openScreen(() => urls.goToWorkspaceState({ workspaceShortId: allIdOf(workspace) })),
  })
  /** Only where the words stand in it. */
  function textOf({ name, description }: List | Workspace): string | undefined {
    const query = rested$.getValue().toLowerCase()
    return query && !name.toLowerCase().includes(query) ? (description ?? undefined) : undefined
  }
  function drawEntry(entry: ListEntry): Result {
    const list = listsById$.getValue()[entry.listId]
    return {
      key: entry.uuid,
      sign: <ResourceIcon resource={list} resourceType="list" size="bare" />,
      title: entry.displayString || text('SEARCH.UNTITLED'),
      text: findText(entry, rested$.getValue().split(/\s+/)),
      where: namePath(nameWorkspace(list?.workspaceId), getListName(list)),
      open: () =>
        void scope
          .service('EntryService')
          .openEntryModal({ list, listEntry: entry, reloadListEntry: true } as never)
          .catch(ignoreCancel),
    }
  }
  function openNote(note: ListEntry, entryName = note.displayString ?? ''): void {
    const list = peek(listsById$)[note.listId]
    if (!list) return
    const place = { listShortId: allIdOf(list), listName: list.name, entryAllId: allIdOf(note), entryName }
    openScreen(() => urls.goToEntryState(place))
  }
  /** A page or a block. What hangs in no page shows nowhere in its notebook either. */
  function drawNote(note: ListEntry): Result | [] {
    const list = listsById$.getValue()[note.listId]
    const fields = openUnderNotice(fieldsOfNotes$.getValue())?.[note.listId]
    if (!list || (fields && !isConnected(note, notebookKeysOf(findNotebookElements(fields))))) return []
    const title = nameFromText(note.displayString ?? '')
    return {
      ...drawEntry(note),
      title: title || text('SEARCH.UNTITLED'),
      where: nameWorkspace(list.workspaceId),
      open: () => openNote(note, title),
    }
  }
  function drawDocument({ workspaceId, text: content = '' }: StoredDocument): Result {
    const workspace = workspacesById$.getValue()[workspaceId] as Workspace
    const query = rested$.getValue().trim()
    const at = query ? content.search(new RegExp(toSearchPattern(query), 'i')) : -1
    return { ...drawWorkspace(workspace), text: at < 0 ? undefined : cutAround(content, at) }
  }
  function findDocuments(): readonly StoredDocument[] {
    const query = rested$.getValue().trim()
    const known = workspacesById$.getValue()
    return documents$.getValue().filter(({ workspaceId, text: content = '' }) => {
      const workspace = known[workspaceId]
      return workspace && anyStringMatches([workspace.name, content], query)
    })
  }
  function drawComment(activity: Activity): Result {
    const list = listsById$.getValue()[activity.listId ?? Number.NaN]
    return {
      key: activity.uuid,
      sign: <Avatar {...faceOf(getActivityUser(activity))} isDecoration />,
      title: activity.message ?? '',
      where: namePath(
        list
          ? nameWithFolder({ ...list, name: getListName(list) }, workspaces$.getValue())
          : nameWorkspace(activity.workspaceId),
        activity.listEntryDisplayString ?? undefined,
      ),
      end: dates.getDisplayString({ startDate: activity.created_at }),
      open: () =>
        openPlace(() => {
          const { listId, listEntryUUID, uuid: activityUUID } = activity
          // Else the entry opens at its top, and the comment has to be found once more.
          if (listEntryUUID) chats?.queueActivityToBeHighlighted({ listId, listEntryUUID, activityUUID })
          return urls.openChatForActivity(activity as never, { reload: true })
        }),
    }
  }
  const chats = findService(scope.service('Injector'), 'OpenChatService')
  const tellFailure = findService(scope.service('Injector'), 'ChatService')?.tellFailure
  const drawMember = (person: User): Result => ({
    key: person.uuid,
    sign: <Avatar {...faceOf(person)} isDecoration />,
    title: person.fullname,
    open: () => openPlace(async () => chats?.ensureAndOpenPrivateChat(person).catch(tellFailure)),
  })

  const sections$ = scope.ComputedObservableValue((): Section[] => {
    const query = rested$.getValue()
    const order = order$.getValue()
    const lists = (isKind: (list: List) => boolean) => () => findPlaces(lists$.getValue().filter(isKind), query, order)
    const workspaces = (isKind: (workspace: Workspace) => boolean) => () =>
      findPlaces(workspaces$.getValue().filter(isKind), query, order)
    return [
      section('notebooks', text('NOTEBOOKS.TITLE'), 'notebooks', workspaces(isWorkspaceNotebook), drawWorkspace),
      entrySection('notes', text('NOTEBOOK.PAGES'), notes, drawNote),
      entrySection('tasks', text('SEARCH.TASKS'), tasks),
      section('projects', text('LISTS', { listType: 'project' }), 'tasks', lists(isListProject), drawList),
      section('taskLists', text('LISTS', { listType: 'taskList' }), 'tasks', lists(isListTaskList), drawList),
      section('databases', text('LISTS', { listType: 'database' }), 'databases', lists(isListDatabase), drawList),
      entrySection('databaseEntries', text('SEARCH.DATABASE_ENTRIES'), databaseEntries),
      entrySection('agencyEntries', text('SEARCH.AGENCY'), agencyEntries),
      section(
        'folders',
        text('WORKSPACES', { workspaceType: 'folder' }),
        'folders',
        workspaces(isWorkspaceFolder),
        drawWorkspace,
      ),
      section('groupChats', text('SEARCH.GROUP_CHATS'), 'chats', workspaces(isWorkspaceGroupChat), drawWorkspace),
      section(
        'viewContainers',
        text('WORKSPACES', { workspaceType: 'viewContainer' }),
        'viewContainers',
        workspaces(isWorkspaceViewContainer),
        drawWorkspace,
      ),
      section('documents', text('WORKSPACES', { workspaceType: 'document' }), 'documents', findDocuments, drawDocument),
      section(
        'members',
        text('SEARCH.PEOPLE'),
        'chats',
        () => openUnderNotice(members.found$.getValue()) ?? [],
        drawMember,
      ),
      {
        key: 'comments',
        title: text('SEARCH.COMMENTS'),
        results: (openUnderNotice(comments.found$.getValue()) ?? []).map(drawComment),
      },
    ]
  })
  const isLoading$ = scope.ComputedObservableValue(
    () =>
      query$.getValue() !== rested$.getValue() ||
      [...entrySearches, comments, members].some(({ loading$ }) => loading$.getValue()),
  )
  const hasFailed$ = scope.ComputedObservableValue(() =>
    [...entrySearches, comments, members].some(({ hasFailed$ }) => hasFailed$.getValue()),
  )
  /** The lists whose entries or comments were not searched. */
  const gaps$ = scope.ComputedObservableValue((): Gaps => {
    const parts: Gaps[] = [...entrySearches.map(({ entries$ }) => entries$), comments.found$].flatMap(
      part$ => part$.getValue() ?? [],
    )
    const retry = () => {
      for (const part of parts) if (part.missing.length) part.retry()
    }
    const missing = uniqBy(
      parts.flatMap(part => part.missing),
      ({ listId }) => listId,
    )
    return { missing, retry }
  })
  return { sections$, isLoading$, hasFailed$, gaps$, openNote }
}
