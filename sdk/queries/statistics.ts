/**
 * The figures of home screens and dashboards, from what is on this device. The server is asked only which lists have forms.
 * Each is worked out in one go after its lists are in memory, and nothing of it is remembered: so it is of today, and
 * of this person.
 */
import { mapAsync } from 'es-toolkit'
import type { FormsStatistics, NotebookStatistics } from '#contract/global-entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { ListView } from '#contract/views'
import { isAppResourceOwner, isWorkspaceSupportedByApp } from '#shared/apps/app-rules'
import { isElementStage, isElementTags } from '#shared/elements/elements'
import { extractListsThatMatchSourceFilter, isSourceFilterEmpty } from '#shared/filters/source-filter'
import { isListNotesList, isListTaskList, isWorkspaceAgency } from '#shared/lists/resource-types'
import { countValues, describeNotebook, findLatest, tellingRoles } from '#shared/queries/app-figures'
import { findEntries } from '#shared/queries/readable-list'
import { countProjects, countTodos } from '#shared/queries/task-figures'
import { viewTypes } from '#shared/views/view-types'
import type { Collaborators, Data, LoaderFunctions } from '../interfaces'
import { makeLoadAll } from '../loaders/views.sources'
import { readLive } from '../storage/take-views'
import { listsOf } from './local-lists'

type KnownList = List & { id: number }

/** For each type of the person's views in the to-do app: the lists that it draws from, unless it draws from all. */
function findAdmittedLists(data: Data): Map<number, Set<unknown>> {
  const workspaces = data.get('WORKSPACES_WITH_LISTS', {}) ?? []
  const admitted = new Map<number, Set<unknown>>()
  for (const view of Object.values(data.get('USER_VIEWS', {}) ?? {})) {
    if (view.deprecated_at || !isAppResourceOwner({ appType: 'todos', resource: view })) continue
    if (admitted.has(view.type))
      console.warn(
        'loadStatisticsForTodosApp: Expected exactly one user view per type but found multiple views of type ',
        view.type,
      )
    const { sourceFilter } = view.settings
    if (isSourceFilterEmpty(sourceFilter)) continue
    admitted.set(
      view.type,
      new Set(extractListsThatMatchSourceFilter<List>({ workspaces, sourceFilter }).map(({ id }) => id)),
    )
  }
  return admitted
}

/** Requests at a time. */
const concurrency = 4

export default function makeStatisticsLoader(collaborators: Collaborators) {
  const { inMemoryDb, optimisticState, localLists, tavrikFetch } = collaborators
  const loadViews = makeLoadAll(collaborators)
  const isKept = ({ id }: List) => id !== undefined && inMemoryDb.isListAvailableOffline({ listId: id })
  const isReady = (list: List) => !list.isBuilding && isKept(list)

  async function openLists(isMeant: (list: KnownList) => boolean) {
    await optimisticState.initialLoad
    const records = listsOf(optimisticState.getData()).filter(isMeant)
    await inMemoryDb.ensureStatesAreLoaded({ listIds: records.map(({ id }) => id) })
    return records.map(record => ({ record, list: localLists.read(record.id) }))
  }

  async function openWorkspaces(isMeant: (workspace: Workspace) => boolean) {
    await optimisticState.initialLoad
    const workspaces = (optimisticState.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []).filter(
      workspace => workspace.id !== undefined && isMeant(workspace),
    )
    const lists = await openLists(({ workspaceId }) => workspaces.some(({ id }) => id === workspaceId))
    return workspaces.map(workspace => ({
      workspace,
      id: workspace.id,
      lists: lists.filter(({ record }) => record.workspaceId === workspace.id),
    }))
  }

  const describeForms = (listId: number, views: readonly ListView[]) => {
    const forms = views.filter(({ type, deprecated_at }) => type === viewTypes.FORM && !deprecated_at)
    return { listId, formViews: forms.length, formViewId: forms[0]?.shortId ?? forms[0]?.uuid }
  }
  /** Without figures. A list whose views can't be read either is left out. */
  async function findFormsElsewhere(): Promise<FormsStatistics[]> {
    const lists = listsOf(optimisticState.getData()).filter(list => !list.isBuilding && !isKept(list))
    const find = async ({ id: listId }: KnownList) => {
      const held = readLive(optimisticState.getData(), 'VIEWS', { listId })
      const ask = () => tavrikFetch('GET users/me/lists/:listAllId/views', { listAllId: listId })
      return [describeForms(listId, held?.length ? held : await loadViews('VIEWS', { listId }, ask))]
    }
    return (await mapAsync(lists, list => find(list).catch(() => []), { concurrency })).flat()
  }

  return {
    async loadStatisticsForFormsApp() {
      const lists = await openLists(isReady)
      const elsewhere = await findFormsElsewhere()
      const data = optimisticState.getData()
      const statistics = lists.map(({ record, list }) => {
        const { listId } = list
        const accesses = data.get('ACCESSES_PER_LIST', { listId }) ?? []
        const groups = accesses.filter(({ groupId }) => groupId).length
        const views = Object.values(data.get('VIEWS', { listId }) ?? {})
        const forms = views.filter(({ type, deprecated_at }) => type === viewTypes.FORM && !deprecated_at)
        const lastUpdated = findLatest<{ updated_at?: string }>(list.values(), forms, [record])?.updated_at
        return {
          ...describeForms(listId, views),
          users: accesses.length - groups,
          groups,
          entries: findEntries(list).length,
          lastUpdated,
        }
      })
      return Object.fromEntries([...elsewhere, ...statistics].map(each => [each.listId, each]))
    },

    loadStatisticsForTodosApp: async () =>
      countTodos(await openLists(isReady), findAdmittedLists(optimisticState.getData()), Date.now()),

    async loadStatisticsForQuillbrookApp() {
      const isMeant = (workspace: Workspace) =>
        isWorkspaceSupportedByApp({ appType: 'quillbrook', workspace }) && (workspace.lists ?? []).every(isKept)
      const statistics: Record<number, NotebookStatistics> = {}
      for (const { workspace, id, lists } of await openWorkspaces(isMeant)) {
        const [notes, tasks] = [isListNotesList, isListTaskList].map(
          isOfKind => lists.find(({ record }) => isOfKind(record))?.list,
        )
        if (!notes || !tasks) continue
        const latest = findLatest(...lists.map(({ list }) => list.values()))
        statistics[id] = {
          id,
          created: workspace.created_at,
          name: workspace.name.toLowerCase(),
          ...(latest && { updated: latest.updated_at, updatedBy: latest.updated_by_displayname }),
          ...describeNotebook(notes, tasks),
          wasSynchronizedAtLeastOnce: [notes, tasks].every(({ listId }) =>
            inMemoryDb.isListAvailableOffline({ listId }),
          ),
        }
      }
      return statistics
    },

    async loadAggregationsForProjectsDashboard(_, { sources, defaultWorkload }) {
      const listIds = new Set((sources as { listId: number }[]).map(({ listId }) => listId))
      return countProjects(await openLists(({ id }) => listIds.has(id)), defaultWorkload ?? 0, Date.now())
    },

    async loadAggregationsForRecruitingDashboard() {
      const agencies = (await openWorkspaces(isWorkspaceAgency)).map(({ id, lists }) => {
        const counted = Object.keys(tellingRoles).flatMap(
          type => lists.findLast(({ record }) => record.resourceType === type) ?? [],
        )
        return [
          id,
          { perList: Object.fromEntries(counted.map(({ list, record }) => [record.id, countValues(list, record)])) },
        ]
      })
      return Object.fromEntries(agencies)
    },

    async loadCategoriesByElementResourceRole(_, { listIds } = {}) {
      const lists = await openLists(({ id }) => !listIds || listIds.includes(id))
      const collect = (hasRole: (element: ListElement) => boolean) =>
        lists.flatMap(({ list: { listId, elements } }) =>
          (elements.find(hasRole)?.elementData?.predefinedCategories ?? []).map(category => ({ ...category, listId })),
        )
      return { stage: collect(isElementStage), tags: collect(isElementTags) }
    },
  } satisfies LoaderFunctions<'GLOBAL_ENTRIES'>
}
