import { defineParts } from '../interfaces'
import { makeHandlers } from './find-handlers'
import type { Handlers } from './handlers'

declare module '../interfaces' {
  interface Collaborators {
    actionHandlers: Handlers
  }
}

export default defineParts({ actionHandlers: makeHandlers })
