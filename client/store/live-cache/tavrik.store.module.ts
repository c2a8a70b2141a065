import { module } from '#client/core'
import { liveCacheNeeds, makeLiveCache } from './live-cache'

export default module('tavrik.store').factory('WorkspacesAndListsLiveCache', liveCacheNeeds, makeLiveCache)
