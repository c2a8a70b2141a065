/**
 * Keeps the workspaces and roles of whoever is signed in, as the store tells them.
 * Always true: only the answer to the last question counts, and what was told while it was on its way is not lost.
 */
import { batch, type Needs, ObservableValue, peek, type Scope } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { putList, putWorkspace, removeList, removeWorkspace, type WorkspacesChange } from './changes'
import type { ById } from './workspace-tree'

const retryAfterMs = 10_000

export function holdWorkspaces(
  scope: Scope,
  {
    TavrikStore,
    AuthenticationService,
    ApplicationEventBus,
  }: Needs<'TavrikStore' | 'AuthenticationService' | 'ApplicationEventBus'>,
) {
  const workspaces$ = ObservableValue.withOptions<readonly Workspace[]>([], { distinctUntilChanged: true })
  /** By workspace. Absent until they are known. */
  const roles$ = ObservableValue.withOptions<ById<string> | undefined>(undefined, { distinctUntilChanged: true })
  const isLoading$ = ObservableValue(false)
  const failure$ = ObservableValue<TavrikError | undefined>(undefined)
  // Whoever has only the password of one list holds a token too, but has no workspaces.
  const userId$ = scope.ComputedObservableValue(() =>
    AuthenticationService.isAuthenticated() ? AuthenticationService.getCurrentUserId() : undefined,
  )
  /** The changes since the load that runs began; another array is another load. */
  let missed: WorkspacesChange[] | undefined
  let rolesQuestion = 0

  async function loadRoles(): Promise<void> {
    const question = ++rolesQuestion
    const accesses = peek(userId$) === undefined ? [] : await TavrikStore.accesses().load()
    const ofWorkspaces = accesses.filter(({ resourceType }) => resourceType === 'Workspace')
    if (question === rolesQuestion)
      roles$.setValue(Object.fromEntries(ofWorkspaces.map(({ resourceId, roleId }) => [resourceId, roleId])))
  }

  async function loadWorkspaces(own: WorkspacesChange[]): Promise<void> {
    const answer = peek(userId$) === undefined ? [] : await TavrikStore.getWorkspacesWithListsForMe()
    if (missed === own) workspaces$.setValue(own.reduce((held, change) => change(held), answer))
  }

  async function load(): Promise<void> {
    const own: WorkspacesChange[] = []
    missed = own
    isLoading$.setValue(peek(userId$) !== undefined)
    const [failed] = (await Promise.allSettled([loadWorkspaces(own), loadRoles()])).filter(
      outcome => outcome.status === 'rejected',
    )
    if (missed !== own) return
    missed = undefined
    if (failed) console.error('WorkspacesAndListsLiveCache: Initial load failed', failed.reason)
    batch(() => {
      failure$.setValue(failed && TavrikError.from(failed.reason))
      isLoading$.setValue(false)
    })
    // The connection may have come back before the request was given up. Nobody tells of that again.
    if (failed)
      scope.after(retryAfterMs, () => {
        if (peek(failure$) && peek(TavrikStore.isOnline$) && !missed) void reload()
      })
  }

  function reload(): Promise<void> {
    current = load()
    return current
  }

  function apply(change: WorkspacesChange): void {
    if (peek(userId$) === undefined) return
    missed?.push(change)
    workspaces$.setValue(change(peek(workspaces$)))
  }

  function follow(): void {
    const takeList = ({ list, beforeAnchorId }: { list: List; beforeAnchorId?: number }) =>
      apply(putList(list, beforeAnchorId))
    const { on } = ApplicationEventBus
    on('tavrik-workspace-added', workspace => apply(putWorkspace(workspace)))
    on('tavrik-workspace-changed', workspace => apply(putWorkspace(workspace)))
    on('tavrik-workspace-removed', workspace => apply(removeWorkspace(workspace)))
    on('tavrik-list-added', takeList)
    on('tavrik-list-changed', takeList)
    on('tavrik-list-removed', ({ list }) => apply(removeList(list)))
    on('tavrik-workspaces-with-lists-changed', all => void (all && !peek(failure$) ? apply(() => all) : reload()))
    TavrikStore.accesses().subscribe(() => void loadRoles().catch(reload))
    TavrikStore.onReconnectSucceeded(() => peek(failure$) && reload())
    userId$.onChange(() => {
      // Nothing of one person is shown to the next.
      batch(() => {
        workspaces$.setValue([])
        roles$.setValue(undefined)
      })
      void reload()
    })
  }

  const initialLoad = AuthenticationService.checkAuthenticated()
    .then(() => {
      follow()
      return reload()
    })
    .catch(error => console.error('WorkspacesAndListsLiveCache: Setup failed.', error))
  let current: Promise<void> = initialLoad

  /** No load is under way after this. */
  async function whenLoaded(): Promise<void> {
    const awaited = current
    await awaited
    if (awaited !== current) await whenLoaded()
  }

  return {
    workspaces$,
    roles$,
    userId$,
    isLoading$: isLoading$.readOnly(),
    failure$: failure$.readOnly(),
    initialLoad,
    reload,
    whenLoaded,
  }
}
