/**
 * `QuillbrookEntriesService`: the pages, blocks and tasks of the open notebook.
 * Always true: nothing here is worked out for entries that nobody asks about.
 */
import { findService, type Needs, type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isListTaskList } from '#shared/lists/resource-types'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { compareInOutline, isConnected, isPage } from '#shared/notebook/outline'
import { foldTitle } from '#shared/notebook/titles'
import { getTaskData, isDoneFirst } from '#shared/tasks/tasks'
import { type OpenNotebookList, openNotebookList } from './open-list'
import { makeTitleRenderer } from './render-title'
import type { Lookup, QuillbrookEntriesService } from './types'

export const entriesServiceNeeds = [
  'PageScope',
  'TavrikStore',
  'QuillbrookCurrentNotebookService',
  'WorkspacesAndListsLiveCache',
  'TavrikUrlService',
  'Injector',
] as const

/** Follows the list that is open at the moment: what belongs to the one before ends. */
function follow(
  scope: Scope,
  list$: Observable<List | undefined>,
  open: (life: Scope, list: List) => OpenNotebookList,
): Observable<OpenNotebookList | undefined> {
  const opened$ = ObservableValue<OpenNotebookList | undefined>(undefined)
  let life: Scope | undefined
  let openId: number | undefined
  scope.own(
    list$.stream(list => {
      if (list?.id === openId) return
      openId = list?.id
      life?.end()
      life = scope.child('notebook')
      opened$.setValue(list && open(life, list))
    }),
  )
  return opened$.readOnly()
}

function byUuid(entries: readonly ListEntry[]): ReadonlyMap<string, ListEntry> {
  const found = new Map<string, ListEntry>()
  for (const entry of entries) found.set(entry.uuid, entry)
  return found
}

/** Remembers its answers. */
function makeLookup<T>(find: (uuid: string) => T | undefined): Lookup<T> {
  const found = new Map<string, T | undefined>()
  return {
    get(uuid) {
      if (!found.has(uuid)) found.set(uuid, find(uuid))
      return found.get(uuid)
    },
  }
}

/** Whoever asks in a render hears only of changes in what was answered: each row of a page shows figures of its own. */
function makeLiveLookup(scope: Scope, listId$: Observable<unknown>, count: (uuid: string) => number): Lookup<number> {
  const counts = new Map<string, Observable<number>>()
  scope.own(listId$.onChange(() => counts.clear()))
  return {
    get(uuid) {
      const count$ = counts.get(uuid) ?? scope.DistinctObservableValue(() => count(uuid))
      counts.set(uuid, count$)
      return count$.getValue()
    },
  }
}

export function makeEntriesService(needed: Needs<(typeof entriesServiceNeeds)[number]>): QuillbrookEntriesService {
  const { PageScope: scope, TavrikStore, WorkspacesAndListsLiveCache: cache, Injector } = needed
  const { notesList$ } = needed.QuillbrookCurrentNotebookService

  // ---- Both lists
  const notes$ = follow(scope, notesList$, (life, list) =>
    openNotebookList(life, list, {
      makeCompare: elements => compareInOutline(notebookKeysOf(findNotebookElements(elements))),
    }),
  )
  const taskList$ = scope.DistinctObservableValue(() => {
    const workspace = cache.allWorkspacesById$.getValue()[notesList$.getValue()?.workspaceId ?? Number.NaN]
    return workspace?.lists?.find(isListTaskList)
  })
  const tasks$ = follow(scope, taskList$, (life, list) => openNotebookList(life, list))

  // ---- Fields
  const listElements$ = scope.DistinctObservableValue(() => notes$.getValue()?.elements$.getValue() ?? [])
  const elements$ = scope.ComputedObservableValue([listElements$], findNotebookElements)
  const keys$ = scope.DistinctObservableValue([elements$], notebookKeysOf)
  const element = (name: 'filesElement' | 'selfReferencingElement' | 'taskElement') =>
    scope.DistinctObservableValue((): ListElement | undefined => elements$.getValue()[name])
  const taskListElements$ = scope.DistinctObservableValue(() => tasks$.getValue()?.elements$.getValue() ?? [])

  // ---- Entries
  const connected$ = scope.ComputedObservableValue(() => {
    const keys = keys$.getValue()
    return (notes$.getValue()?.entries$.getValue() ?? []).filter(entry => isConnected(entry, keys))
  })
  const connectedByUuid$ = scope.ComputedObservableValue([connected$], byUuid)
  // Whoever shows pages hears nothing of changes in blocks.
  const pages$ = scope.DistinctObservableValue([connected$, keys$], (entries, keys) =>
    entries.filter(entry => isPage(entry, keys)),
  )
  const pagesByTitle$ = scope.ComputedObservableValue(
    [pages$, keys$],
    // Of several the first one counts.
    (pages, { text }) => new Map(pages.toReversed().map(page => [foldTitle(page[text]), page])),
  )
  const tasksByUuid$ = scope.ComputedObservableValue(() => byUuid(tasks$.getValue()?.entries$.getValue() ?? []))
  const taskTitle$ = scope.ComputedObservableValue(() => {
    const title = taskListElements$.getValue().find(({ isPrimary }) => isPrimary)
    return title && (`${title.uuid}_text` as const)
  })

  // ---- What lies below an entry
  /** They stand right behind it. */
  const descendents$ = scope.ComputedObservableValue([connected$, keys$], (entries, { path }) => {
    let places: Map<string, number> | undefined
    return makeLookup(uuid => {
      places ??= new Map(entries.map((entry, place) => [entry.uuid, place]))
      const place = places.get(uuid)
      if (place === undefined) return undefined
      const start = `${entries[place]?.[path]}.`
      const below: string[] = []
      for (let next = place + 1; entries[next]?.[path]?.startsWith(start); next++) below.push(entries[next]?.uuid ?? '')
      return below
    })
  })
  const listId$ = scope.DistinctObservableValue(() => notesList$.getValue()?.id)
  const openTasks$ = scope.ComputedObservableValue(() => {
    const list = taskList$.getValue()
    const taskData = list && getTaskData({ list, listElements: taskListElements$.getValue() })
    const open = new Set<string>()
    for (const task of tasksByUuid$.getValue().values())
      if (!taskData || !isDoneFirst(task, taskData)) open.add(task.uuid)
    return open
  })
  const withDescendents = (uuid: string) => [uuid, ...(descendents$.getValue().get(uuid) ?? [])]
  const openTasksCount = makeLiveLookup(scope, listId$, uuid => {
    const open = openTasks$.getValue()
    if (!open.size) return 0
    const entries = connectedByUuid$.getValue()
    const key = keys$.getValue().tasks
    const named = withDescendents(uuid).flatMap(each => entries.get(each)?.[key] ?? [])
    return new Set(named.filter(each => open.has(each))).size
  })
  const news$ = scope.DistinctObservableValue(
    () =>
      findService(Injector, 'NotificationService')?.newNotificationsCountPerListAndEntry$.getValue()[
        listId$.getValue() ?? Number.NaN
      ],
  )
  const notificationCount = makeLiveLookup(scope, listId$, uuid => {
    const news = news$.getValue()
    if (!news) return 0
    const entries = connectedByUuid$.getValue()
    return withDescendents(uuid).reduce((sum, each) => sum + (news[entries.get(each)?.id ?? Number.NaN] ?? 0), 0)
  })

  const isTaskDone = (task: ListEntry): boolean => {
    const list = taskList$.getValue()
    const taskData = list && getTaskData({ list, listElements: taskListElements$.getValue() })
    return Boolean(taskData && isDoneFirst(task, taskData))
  }
  const { getHtmlTitleForListEntry, plainTextOf } = makeTitleRenderer({
    scope,
    urls: needed.TavrikUrlService,
    notesList$,
    taskList$,
    keys$,
    findEntry: uuid => connectedByUuid$.getValue().get(uuid),
    findPageByTitle: title => pagesByTitle$.getValue().get(foldTitle(title)),
    findTask(uuid) {
      const task = tasksByUuid$.getValue().get(uuid)
      const key = taskTitle$.getValue()
      return task && { task, title: (key && task[key]) ?? '', isDone: isTaskDone(task) }
    },
  })

  return {
    loading$: scope.ComputedObservableValue(() => notes$.getValue()?.loading),
    elements$,
    keys$,
    pages$,
    taskList$,
    taskListElements$,
    getHtmlTitleForListEntry,
    plainTextOf,
    connectedListEntries$: connected$,
    connectedListEntriesByUuid$: connectedByUuid$,
    descendentsPerEntry$: descendents$,
    taskListEntriesByUuid$: tasksByUuid$,
    filesElement$: element('filesElement'),
    selfReferencingElement$: element('selfReferencingElement'),
    taskElement$: element('taskElement'),
    openTasksCountPerConnectedEntryIncludingDescendents$: ObservableValue(openTasksCount).readOnly(),
    notificationCountPerEntryIncludingDescendents$: ObservableValue(notificationCount).readOnly(),
    findPageByTitle: title => pagesByTitle$.getValue().get(foldTitle(title)),
    findTaskTitle(uuid) {
      const key = taskTitle$.getValue()
      const task = tasksByUuid$.getValue().get(uuid)
      return task && ((key && task[key]) ?? '')
    },
    deprecateListEntries: ({ listId, listEntryUuids }) =>
      TavrikStore.dispatch(TavrikStore.entries({ listId }).deprecate({ listEntryUuids: [...listEntryUuids] })),
    deprecateListEntry: ({ listId, uuid, transactionId }) =>
      TavrikStore.dispatch(TavrikStore.entry({ listId, uuid }).deprecate({}), { transactionId }),
  }
}
