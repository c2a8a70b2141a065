/*
 * Registers makeLiveCache as a factory of the store module, passing liveCacheNeeds along.
 */
import { module } from '#client/core'
import { liveCacheNeeds, makeLiveCache } from './live-cache'

export default module('tavrik.store', { requires: ['mobrin.utils'] }).factory(
  'WorkspacesAndListsLiveCache',
  liveCacheNeeds,
  makeLiveCache,
)
