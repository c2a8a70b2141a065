import { makeOptimisticState } from '../actions/optimistic-state'
import { defineParts } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { makeMergeHandlers } from '../storage/merge'
import { makeOfflineDatabase } from '../storage/offline-database'
import { makeQueueStorage } from '../storage/queue-storage'
import { makeConnectionChecker } from '../transport/connection-checker'
import { makeSocketService } from '../transport/socket-service'
import { makeTavrikFetch } from '../transport/tavrik-fetch'
import { makeAbortRequestService } from './abort-requests'

export default defineParts({
  AbortRequestService: makeAbortRequestService,
  connectionChecker: makeConnectionChecker,
  inMemoryDb: collaborators => makeInMemoryDb(collaborators, makeOfflineDatabase()),
  merge: makeMergeHandlers,
  optimisticState: collaborators => makeOptimisticState(collaborators),
  queueStorage: makeQueueStorage,
  SocketService: makeSocketService,
  tavrikFetch: makeTavrikFetch,
})
