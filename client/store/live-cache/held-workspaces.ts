/**
 * Keeps the workspaces and roles of whoever is signed in, as the store tells them.
 * Always true: only the answer to the last question counts, and what was told while it was on its way is not lost.
 */
import { batch, load, type Needs, ObservableValue, peek, type Scope } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { putList, putWorkspace, removeList, removeWorkspace, type WorkspacesChange } from './changes'
import type { ById } from './workspace-tree'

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
  // Whoever has only the password of one list holds a token too, but has no workspaces.
  const userId$ = scope.DistinctObservableValue(() =>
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

  async function loadAll(): Promise<void> {
    const own: WorkspacesChange[] = []
    missed = own
    try {
      // Until it is known whose they are, nothing says that there are none.
      if (peek(userId$) === undefined) await AuthenticationService.checkAuthenticated()
      // Somebody was found, and what they have is asked for already.
      if (missed !== own) return
      await Promise.all([loadWorkspaces(own), loadRoles()])
    } finally {
      if (missed === own) missed = undefined
    }
  }

  function apply(change: WorkspacesChange): void {
    if (peek(userId$) === undefined) return
    missed?.push(change)
    workspaces$.setValue(change(peek(workspaces$)))
  }

  const { isLoading$, failure$, reload, whenSettled } = load(scope, [userId$], loadAll, TavrikStore)
  // Nothing of one person is shown to the next.
  userId$.onChange(() =>
    batch(() => {
      workspaces$.setValue([])
      roles$.setValue(undefined)
    }),
  )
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

  return { workspaces$, roles$, userId$, isLoading$, failure$, reload, whenLoaded: whenSettled }
}
