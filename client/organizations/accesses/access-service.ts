/**
 * `AccessService`: the members of a list or workspace, kept current for `scope.setupObservableValue`, and said in one
 * line.
 */
import { keepTrying, type Needs, type Observable, ObservableValue, Scope, type Stop } from '#client/core'
import type { Access } from '#contract/accesses'
import { getSummaryForAccessCounts } from './summaries'

export type AccessService = ReturnType<typeof makeAccessService>

declare module '#client/core' {
  interface Services {
    AccessService: AccessService
  }
}

type Id = number | null | undefined
/** Those of the workspaces around it are included, unless this is false. */
type Options = { includeParentAccesses?: boolean }
type OfList = Options & { listId$?: Observable<Id>; listId?: Id }
type OfWorkspace = Options & { workspaceId$?: Observable<Id>; workspaceId?: Id }

interface Followed {
  subscribe(callback: () => void): Stop
}
interface Model<T> extends Followed {
  load(options: Options): Promise<readonly T[]>
}
interface Source<T> {
  id$: Observable<Id>
  /** What is loaded, and the record whose visibility decides who else is among them. */
  open(id: number): [model: Model<T>, record: Followed]
  mayRead?(id: number): Promise<boolean>
  what: string
}

function makeSetup<T>({ id$, open, mayRead, what }: Source<T>, options: Options) {
  const includeParentAccesses = options.includeParentAccesses !== false
  return (target$: ObservableValue<readonly T[] | undefined>): Stop => {
    let stops: Stop[] = []
    /** Only the load that began last counts. */
    let turn = 0
    function letGo(): void {
      turn++
      for (const stop of stops) stop()
      stops = []
    }

    const stopFollowing = id$.stream(id => {
      letGo()
      if (id === null || id === undefined) return target$.setValue(undefined)
      const [model, record] = open(id)
      const life = new Scope(what)
      const load = keepTrying(life, async () => {
        const own = ++turn
        const loaded = (await mayRead?.(id as number)) === false ? [] : await model.load({ includeParentAccesses })
        if (own === turn) target$.setValue(loaded)
      })
      stops = [model.subscribe(load), record.subscribe(load), () => life.end()]
      load()
    })
    return () => {
      stopFollowing()
      letGo()
    }
  }
}

export function makeAccessService({ TavrikStore }: Needs<'TavrikStore'>) {
  const ofList =
    <T>(what: string, getModel: (list: { listId: number }) => Model<T>) =>
    ({ listId$, listId, ...options }: OfList) =>
      makeSetup(
        {
          what,
          id$: listId$ ?? ObservableValue(listId),
          open: id => [getModel({ listId: id }), TavrikStore.list({ id })],
        },
        options,
      )

  const mayRead = (workspaceId: number) =>
    TavrikStore.currentUser().hasPermissions({ workspaceId, permissions: ['getWorkspaceAccesses'] })
  const ofWorkspace =
    <T>(what: string, getModel: (workspace: { workspaceId: number }) => Model<T>) =>
    ({ workspaceId$, workspaceId, ...options }: OfWorkspace) =>
      makeSetup(
        {
          what,
          mayRead,
          id$: workspaceId$ ?? ObservableValue(workspaceId),
          open: id => [getModel({ workspaceId: id }), TavrikStore.workspace({ id })],
        },
        options,
      )

  return {
    getSetupForListUsers: ofList('List users', TavrikStore.listUsers),
    getSetupForListAccesses: ofList('List accesses', TavrikStore.listAccesses),
    getSetupForWorkspaceUsers: ofWorkspace('Workspace users', TavrikStore.workspaceUsers),
    getSetupForWorkspaceAccesses: ofWorkspace('Workspace accesses', TavrikStore.workspaceAccesses),
    getSummaryForAccessCounts,
    /** Public links and those with a password are accesses, too, but nobody's. */
    countMembers: (accesses?: readonly Pick<Access, 'userId' | 'groupId'>[]) =>
      accesses?.filter(({ userId, groupId }) => userId || groupId).length,
    getSummaryForAccesses: (accesses: readonly Pick<Access, 'userId' | 'groupId'>[]) =>
      getSummaryForAccessCounts({
        users: accesses.filter(({ userId }) => userId).length,
        groups: accesses.filter(({ userId, groupId }) => groupId && !userId).length,
      }),
  }
}
