/** The model over a store that keeps one view in memory. */
import { ObservableValue } from '#client/core'
import { makeViewModel, type ViewModelClass } from './view-model'

interface Circumstances {
  isGuest?: boolean
  permissions?: readonly string[]
}

/** The person has the id 1, and knows the list with the id 1. */
export function fakeViews({ isGuest = false, permissions = ['updateListViews'] }: Circumstances = {}) {
  const sent: object[] = []
  // Shared by the accessors of all three kinds, whatever their identifiers. A test plays the store
  // by calling these itself.
  const subscribers = new Set<(view: object) => void>()
  const faults: { save?: Error } = {}
  const accessor = () => ({
    // The payload comes back unchanged, so `sent` holds the very changes that `save` worked out.
    update: (payload: object) => payload,
    subscribe(callback: (view: object) => void) {
      subscribers.add(callback)
      return () => subscribers.delete(callback)
    },
  })
  const ViewModel: ViewModelClass = makeViewModel({
    TavrikStore: {
      listView: accessor,
      workspaceView: accessor,
      userView: accessor,
      currentUser: () => ({
        // Each permission asked for has to be among those given; one that is lacking makes the
        // answer false.
        hasPermissions: async (question: { permissions: string[] }) =>
          question.permissions.every(each => permissions.includes(each)),
      }),
      async dispatch(payload: object) {
        // Looked up at each dispatch, so a test can set and clear it between two saves. A failed
        // one is not in `sent`.
        if (faults.save) throw faults.save
        sent.push(payload)
      },
    },
    AuthenticationService: { isGuest: () => isGuest, getCurrentUserId: () => 1 },
    WorkspacesAndListsLiveCache: { allListsById$: ObservableValue({ 1: { id: 1, workspaceId: 1 } }) },
  } as never)
  return { ViewModel, sent, faults, subscribers }
}
