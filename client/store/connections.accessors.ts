import type { Blocks } from './building-blocks'

const makeConnectionAccessors = ({ makeLoader, makeActionBuilder, makeCommands }: Blocks) => {
  const { clearAccessToken, ...commands } = makeCommands(
    'clearAccessToken',
    'registerDevice',
    'updateNewsletterStatusForMe',
  )
  return {
    ...commands,
    clearAccessToken() {
      // The next page would sign in with it.
      // biome-ignore lint/suspicious/noDocumentCookie: it must be gone before the page is left
      document.cookie = 'access_token=; Path=/; Max-Age=0'
      return clearAccessToken()
    },
    currentUser: () => ({
      loadNewsletterStatus: makeLoader('loadNewsletterStatus', 'CURRENT_USER', {}),
      /** Its dispatch resolves with `apiKey`, which can't be read anywhere afterwards. */
      changeApiKey: makeActionBuilder({}, 'CHANGE_API_KEY'),
      deprecateProvider: makeActionBuilder({}, 'DEPRECATE_PROVIDER'),
      /** For a chat that has no place yet, and so nobody who could hear it. */
      broadcast: async (_message: object): Promise<unknown> => null,
    }),
  }
}
export default makeConnectionAccessors

declare module '#client/store' {
  interface AccessorAreas {
    connections: ReturnType<typeof makeConnectionAccessors>
  }
}
