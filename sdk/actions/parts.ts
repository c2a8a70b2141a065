import { type Collaborators, defineParts } from '../interfaces'
import type { Handlers } from './handlers'

declare module '../interfaces' {
  interface Collaborators {
    actionHandlers: Handlers
  }
}

/** Most visits begin without a change, so the handlers come with the first one, or with a queue that is not empty. */
function makeLateHandlers(collaborators: Collaborators): Handlers {
  let handlers: Handlers | undefined
  let loading: Promise<void> | undefined
  function getLoaded(): Handlers {
    if (!handlers) throw new Error('The handlers were asked for something before they were loaded')
    return handlers
  }
  return {
    get: name => getLoaded().get(name),
    joinRun: (...given) => getLoaded().joinRun(...given),
    describeChange: (...given) => getLoaded().describeChange(...given),
    findNotices: (...given) => getLoaded().findNotices(...given),
    load() {
      loading ??= import('./find-handlers').then(({ makeHandlers }) => {
        handlers = makeHandlers(collaborators)
      }, collaborators.failToLoad)
      return loading
    },
  }
}

export default defineParts({ actionHandlers: makeLateHandlers })
