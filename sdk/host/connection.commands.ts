import { commands, string, type } from '#contract/define'
import { defineCommands } from '../interfaces'

export const connectionCommands = commands({
  /** Asks the server at once whether it is there; the answer comes as an event. */
  checkConnection: { result: type<null>() },
  /** The language of the screens, by its key. */
  setLanguage: {
    params: { language: { type: 'string', customCheck: (key: string) => /^[\w-]+$/.test(key) } },
    result: type<null>(),
  },
  /** What nobody has asked for waits for the first screen: see `afterHeadStart`. */
  noteScreen: { params: { isLoading: { type: 'boolean' } }, result: type<null>() },
  /** Whatever is being loaded under this key is no longer needed. */
  abort: { params: { abortKey: string }, result: type<null>() },
})

declare module '#contract/define' {
  interface Commands extends ConnectionCommands {}
}
type ConnectionCommands = typeof connectionCommands

export default defineCommands(({ connectionChecker, tavrikFetch, AbortRequestService, noteScreen }) => ({
  checkConnection() {
    void connectionChecker.checkConnection()
    return null
  },
  setLanguage({ language }) {
    tavrikFetch.setLanguage(language)
    return null
  },
  noteScreen(screen) {
    noteScreen(screen)
    return null
  },
  abort({ abortKey }) {
    AbortRequestService.abort({ abortKey })
    return null
  },
}))
