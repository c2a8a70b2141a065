/*
 * Defines the screens for a list, for an entry in it and for its form, as router states. The list
 * is loaded first by the id in the address; its workspace, its fields and the redirect wait for
 * it. The redirect turns away guests before locked entries and lists that are still being built,
 * and mends an outdated address. Entering then fills the navigation bar and, for the list state,
 * starts followers that share one scope. The form reuses the list's resolves and adds its view and
 * the values from the link.
 */
import { allIdOf, carryOut, Scope, type Stop } from '#client/core'
import {
  after,
  defineStates,
  findParamsOf,
  leaveWhenGone,
  loadWordingsOf,
  type StateContext,
  selectOrganizationOf,
} from '#client/shell'
import type { List } from '#contract/lists'
import { listStates } from '#contract/states'
import { TavrikError } from '#shared/errors/errors'
import { normalizeStringForLink } from '#shared/text/link'
import { viewTypes } from '#shared/views/view-types'
import { applyLinkLayout, carryLinkLayout } from './link-layout'

const ofList = {
  async initialList({ service, params }: StateContext): Promise<List> {
    const list = await service('WorkspacesAndListsLiveCache').getList(findParamsOf(params.listShortId))
    // The cache can still hand out a list that has `deprecated_at` set; here it ends as NOT_FOUND.
    // This is asked before the app's support, so such a list never reports
    // FEATURE_NOT_SUPPORTED_BY_APP.
    if (list.deprecated_at) throw new TavrikError('NOT_FOUND')
    if (!service('AppRules').isListSupportedByApp({ list })) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
    return list
  },
  /** Absent for whoever sees the list alone, such as by its link. */
  initialWorkspaceWithLists: after(
    ['initialList'],
    ({ service }, { initialList }) =>
      service('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[initialList.workspaceId],
  ),
  initialListElements: after(['initialList'], ({ service }, { initialList }) =>
    service('TavrikStore').elements({ listId: initialList.id }).load(),
  ),
}

/**
 * A list without an id is looked up under `NaN`, which matches no list, so the answer is
 * undefined. The cache is read with `getValue`, not `peek`, so that a computed value such as the
 * one in `followName` follows it.
 */
const findHeld = ({ service }: StateContext, { id = Number.NaN }: List) =>
  service('WorkspacesAndListsLiveCache').allListsById$.getValue()[id]

/** The list as it is now; it may have been renamed since it was opened. */
function present(context: StateContext, list: List): List {
  const shown = context.service('NavigationBarParameterService').list$.getValue()
  // The cache comes first, then the list in the navigation bar, then the one that was resolved.
  // The bar may still hold another list, hence the comparison by uuid.
  return findHeld(context, list) ?? (shown?.uuid === list.uuid ? shown : list)
}
const title = after(['initialList'], (context, { initialList }) => present(context, initialList).name)
/**
 * Both `redirectTo` and `followName` take the names from here. If they built them differently, one
 * would undo what the other wrote into the address.
 */
const namesOf = (list: List) => ({ listShortId: allIdOf(list), listName: normalizeStringForLink(list.name) })

/** Entries that are still coming make no list yet. The step home ends the one that is under way. */
async function refuseUnfinished({ service, transition }: StateContext, list: List): Promise<void> {
  // When the address itself led here, its history entry is replaced, so that going back does not
  // run into the unfinished list again. The original transition is asked because the present one
  // may be a redirect, which has a source of its own.
  const location = transition.originalTransition().options().source === 'url' ? 'replace' : true
  await service('TavrikUrlService').goToState({ name: 'index', options: { location } })
  await service('TavrikUiDialogService').show('ListImportInProgressDialog', { list })
}

/** Signing in needs none of it. */
const forGuests = () => import('./password-visits')

/** The address says what the list is called now. */
const redirectTo = after(['initialList'], async (context, { initialList }) => {
  const { params, transition } = context
  if (initialList.publicAccess && !context.service('AuthenticationService').isAuthenticated()) {
    // The extra code is loaded just for guests on a public list. An answer is the redirect;
    // without one the checks below go on.
    const locked = await (await forGuests()).findLockedEntries(context, initialList)
    if (locked) return locked
  }
  if (present(context, initialList).isBuilding) {
    // Not awaited, because it starts a transition of its own, which this one would otherwise wait
    // for while it is being replaced.
    carryOut(refuseUnfinished(context, initialList))
    return
  }
  // The names are spread last, so they win over a layout param of the same name.
  const mended = { ...carryLinkLayout(context), ...namesOf(present(context, initialList)) }
  // A missing param counts as an empty string. So a list whose name leaves nothing for the link is
  // not redirected just because the address has no name.
  const isRight = Object.entries(mended).every(([name, value]) => (params[name] ?? '') === value)
  // The target state is kept, so `list.entry` stays on its entry, and so are the other params.
  // With an old name in the address, the first pass redirects; the second finds the names equal
  // and answers null, which ends it.
  return isRight ? null : { state: transition.to().name ?? 'list', params: { ...params, ...mended } }
})

/** Without a change of state, so that nothing on the screen stirs. */
function followName(context: StateContext, scope: Scope, list: List): Stop {
  const { globals, stateService } = context.service('TavrikRouter')
  const names$ = scope.DistinctObservableValue(() => namesOf(present(context, list)))
  // During a transition `globals.current` is still the state that is being left, so nothing is
  // written then. `history.state` is handed back as it is, since `replaceState` would otherwise
  // overwrite it.
  return names$.onChange(
    names => globals.transition || history.replaceState(history.state, '', stateService.href(globals.current, names)),
  )
}

/** What a link fills into a form. One that can't be read fills nothing. */
function readValues(json: string | undefined): object {
  try {
    // A missing or empty text is read as `{}` and logs nothing. Valid JSON that is no plain
    // object, such as `5`, `null` or `[1]`, also gives `{}`; null and arrays need their own checks
    // because `typeof` calls both "object".
    const values: unknown = JSON.parse(json || '{}')
    return typeof values === 'object' && values !== null && !Array.isArray(values) ? values : {}
  } catch (error) {
    console.error('The values in the address are no JSON', error)
    return {}
  }
}

/**
 * A change of a dynamic param alone does not leave and enter the state again, so the screen and
 * its resolves stay.
 */
const dynamic = { dynamic: true }
/**
 * With `squash`, a name equal to the default, the empty string, is left out of the address.
 */
const nameForPeople = { value: '', squash: true, dynamic: true }

export default defineStates(listStates, {
  list: {
    view: () => import('./list-page').then(file => file.ListPage),
    async prefetch({ store, params, isPageNew }) {
      const view = await store.prefetchList({
        listAllId: params.listShortId,
        viewAllId: params.v ?? undefined,
        // Later the page mostly has them.
        needsFields: isPageNew,
      })
      const { findListView } = await import('./views/found-views')
      // The type of the view decides which component is needed, so the store has to answer first.
      // Without a view there is nothing more to load.
      await (view && findListView(view.type).component())
    },
    params: { listName: nameForPeople, v: dynamic, openChat: dynamic, activity: dynamic, filter: { value: null } },
    resolve: ofList,
    redirectTo,
    title,
    onEnter: after(
      ['initialList', 'initialWorkspaceWithLists'],
      (context, { initialList: list, initialWorkspaceWithLists: workspace }) => {
        const { service } = context
        // Owns the followers started below. One that is not handed to `scope.own` would go on
        // after `scope.end()`, and would still act for a list that is no longer open.
        const scope = new Scope('list state')
        service('NavigationBarParameterService').setParams({
          // A function, so that the name is looked up whenever the title is asked for, and a
          // rename shows.
          title: () => (findHeld(context, list) ?? list).name,
          selectedList: list,
          workspace,
          view: null,
        })
        scope.own(applyLinkLayout(context))
        scope.own(selectOrganizationOf(context, workspace))
        scope.own(followName(context, scope, list))
        scope.own(leaveWhenGone(context, () => findHeld(context, list)))
        service('ApplicationEventBus').emit('tavrik-list-opened', { list })
        return () => scope.end()
      },
    ),
  },
  /** The list's screen stays, and shows the entry that the address names. */
  'list.entry': { params: { entryName: nameForPeople }, redirectTo },
  entryRedirect: {
    // Passes on ids alone. The redirect of `list.entry` adds the list's name afterwards.
    redirectTo: ({ params }) => ({
      state: 'list.entry',
      params: { listShortId: params.listShortId, entryAllId: params.listEntryShortId },
    }),
  },

  form: {
    element: 'tavrik-form',
    isForm: true,
    prefetch: ({ store, params }) =>
      store.prefetchForm({ listAllId: params.listShortId, viewAllId: params.v ?? undefined }),
    params: { listName: nameForPeople },
    resolve: {
      ...ofList,
      initialListView: after(['initialList'], async (context, { initialList }) => {
        const { service, params } = context
        // The counterpart to the guests' check in `redirectTo`: this is for people who are signed
        // in. It is finished before the view is asked for.
        if (initialList.publicAccess && service('AuthenticationService').isAuthenticated())
          await (await forGuests()).leavePassword(context, initialList)
        const wish = { viewType: viewTypes.FORM, similarViewAllId: params.v }
        const view = await service('TavrikStore').listViews({ listId: initialList.id }).loadPreferred(wish)
        // Where there is no such form the store offers another one, or another view.
        const isMeant = !params.v || view.uuid === params.v || view.shortId === params.v
        // Without `v` whichever form the store prefers will do. With `v` it must be that very
        // view, by uuid or short id: if the link names one form and the store offers another, this
        // is NOT_FOUND, not the wrong form.
        if (view.type !== viewTypes.FORM || !isMeant) throw new TavrikError('NOT_FOUND')
        return view
      }),
      areTextsThere: () => loadWordingsOf('form'),
      entryDefaults: ({ params }) => readValues(params.entryDefaults),
      entryOverwrites: ({ params }) => readValues(params.entry),
    },
    title,
    onEnter: after(['initialList', 'initialWorkspaceWithLists', 'initialListView'], ({ service }, resolved) => {
      const { initialList: selectedList, initialWorkspaceWithLists: workspace, initialListView: view } = resolved
      // Here the title is a plain string, fixed on entering. Nothing is followed either, so there
      // is nothing to end on leaving.
      service('NavigationBarParameterService').setParams({ title: selectedList.name, selectedList, workspace, view })
      return undefined
    }),
  },
})
