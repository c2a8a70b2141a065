/**
 * `NavigationBarParameterService`: what is open, as the states say when they are entered. List and workspace are always
 * the present records: a list that is moved brings its new workspace. A drawing that asks follows the answer.
 */
import { type Needs, ObservableValue, peek, Scope, type Stop, tavrikIsOnMobilePhone } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import type { SavedView } from '#contract/views'
import { apps } from '#shared/apps/apps'
import { readTitle, type Title } from './title-service'

export interface NavigationBarParameters {
  title: string
  workspace?: Workspace
  selectedList?: List
  view?: (SavedView & { onChange?(callback: () => void): Stop }) | null
  isUserView: boolean
}
/**
 * Any field may be left out, and the title is still a `Title`; it becomes a string in `params$`.
 */
type Input = Partial<Omit<NavigationBarParameters, 'title'> & { title: Title }>
export type NavigationBarParameterService = ReturnType<typeof makeBarParameters>

declare module '#client/core' {
  interface Services {
    NavigationBarParameterService: NavigationBarParameterService
  }
}

/**
 * Compared with the first part of the state's name, so `templates` also covers the states below
 * it. An empty name hides the bar too, and `userDashboard` has one on phones only.
 */
const withoutBar = [
  ...[
    '',
    'globalAddEntry',
    'msteams',
    'msteams-unsupported',
    'oauthAuthorization',
    'admin',
    'error',
    'templates',
    'browserNotSupported',
  ],
  ...[
    'login',
    'ssoLogin',
    'logout',
    'register',
    'verifyEmail',
    'passwordresetInit',
    'passwordresetFinish',
    'accountHasBeenDeleted',
  ],
  'authenticate-password-protected-access',
  'form',
  ...(tavrikIsOnMobilePhone ? [] : ['userDashboard']),
]

export const barParameterNeeds = ['WorkspacesAndListsLiveCache', 'TavrikUrlService', 'TavrikStore', 'globals'] as const

export function makeBarParameters({
  WorkspacesAndListsLiveCache: cache,
  TavrikUrlService,
  TavrikStore,
  globals,
}: Needs<(typeof barParameterNeeds)[number]>) {
  const scope = new Scope('NavigationBarParameterService')
  const given$ = ObservableValue<Input>({})
  const list$ = scope.ComputedObservableValue(() => {
    const { selectedList } = given$.getValue()
    // The cached record goes before the given one. Without an id the lookup uses `NaN`, finds
    // nothing, and the given list stands.
    return selectedList ? (cache.allListsById$.getValue()[selectedList.id ?? Number.NaN] ?? selectedList) : null
  })
  const workspace$ = scope.ComputedObservableValue(() => {
    const { workspace } = given$.getValue()
    // The list's own `workspaceId` decides first. If workspace 3 was given but the list now lies
    // in 7, the result is 7 as soon as the cache has it, and the given 3 until then.
    return (
      cache.allWorkspacesById$.getValue()[list$.getValue()?.workspaceId ?? workspace?.id ?? Number.NaN] ??
      workspace ??
      null
    )
  })
  const params$ = scope.ComputedObservableValue((): NavigationBarParameters => {
    const { title, view, isUserView = false } = given$.getValue()
    const records = { selectedList: list$.getValue() ?? undefined, workspace: workspace$.getValue() ?? undefined }
    return { title: readTitle(title) ?? apps[globals.appType].name, ...records, view, isUserView }
  })

  // Holds the subscriptions to the present view and list. If `setParams` did not end it first, a
  // list left behind could still write itself over the new one.
  let following = scope.child('following')
  // Merges straight into `given$`. Going through `setParams` would end the very subscription that
  // is calling and start it again.
  const renew = (changed: Input) => given$.setValue({ ...peek(given$), ...changed })
  // Replaces everything: a field that is left out is gone, and a call without arguments clears
  // all.
  function setParams(given: Input = {}): NavigationBarParameters {
    following.end()
    following = scope.child('following')
    given$.setValue(given)
    const { view, selectedList } = given
    // The view reports a change within itself, so no field is replaced; the fresh object from
    // `renew({})` makes the computed values run again.
    if (view?.onChange) following.own(view.onChange(() => renew({})))
    // Of a list that is only shared by a link the cache knows nothing.
    if (selectedList?.id)
      following.own(TavrikStore.list({ id: selectedList.id }).subscribe(list => list && renew({ selectedList: list })))
    return peek(params$)
  }

  return {
    setParams,
    // Keeps the fields that are left out, but one given as null or undefined still overwrites: `{
    // view: null }` takes the view away. The subscriptions are renewed as well.
    updateParams: (given: Input) => setParams({ ...peek(given$), ...given }),
    getParams: () => params$.getValue(),
    onChange: (callback: (params: NavigationBarParameters) => void) => params$.onChange(callback),
    workspace$,
    list$,
    view$: scope.ComputedObservableValue(() => given$.getValue().view ?? null),
    showNavigationBarContainer$: scope.ComputedObservableValue(
      () => !withoutBar.includes(TavrikUrlService.state$.getValue().name.split('.')[0] ?? ''),
    ),
  }
}
