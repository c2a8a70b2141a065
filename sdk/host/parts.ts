/** The parts that are there before the areas. While they are made they take none but each other. */
import { makeOptimisticState } from '../actions/optimistic-state'
import { defineParts } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { makeOfflineDatabase } from '../storage/offline-database'
import { makeQueueStorage } from '../storage/queue-storage'
import { makeConnectionChecker } from '../transport/connection-checker'
import { makeTavrikFetch } from '../transport/tavrik-fetch'
import { makeAbortRequestService } from './abort-requests'

export default defineParts({
  AbortRequestService: makeAbortRequestService,
  connectionChecker: makeConnectionChecker,
  inMemoryDb: collaborators => makeInMemoryDb(collaborators, makeOfflineDatabase()),
  optimisticState: collaborators => makeOptimisticState(collaborators, ({ actionHandlers }) => actionHandlers),
  queueStorage(collaborators) {
    const storage = makeQueueStorage()
    return {
      ...storage,
      async load() {
        const stored = await storage.load()
        // What a guest has left is shown and sent without anybody signing in.
        if (stored.actions.some(({ owner }) => owner === '')) await collaborators.loadAreas()
        return stored
      },
    }
  },
  tavrikFetch: makeTavrikFetch,
})
