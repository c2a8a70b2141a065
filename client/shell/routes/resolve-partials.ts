import { TavrikError } from '#shared/errors/errors'
import { after, type StateContext } from './states'

/** What many states ask before they open: `resolve: { ...resolvePartials.forbidIfGuest }`. */
export const resolvePartials = {
  /** A stranger is asked to sign in, and goes on from there. */
  forbidIfGuest: {
    forbidIfGuest: after(['authenticatedUser'], (_, { authenticatedUser }) => {
      if (!authenticatedUser) throw new TavrikError('UNAUTHENTICATED')
      return false
    }),
  },
  setTitle: { setTitle: ({ service }: StateContext) => service('TavrikTitleService').setTitle() },
  notAvailableOffline: {
    notAvailableOffline({ service }: StateContext) {
      const store = service('TavrikStore')
      if (store.isOnline()) return
      store.checkConnection().catch(() => {})
      throw new TavrikError('NOT_AVAILABLE_OFFLINE')
    },
  },
}
