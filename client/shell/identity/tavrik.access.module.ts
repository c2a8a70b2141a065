import { module } from '#client/core'
import { makeUserAccessService, userAccessNeeds } from './user-access'

export default module('tavrik.access', { requires: ['mobrin.authentication'] })
  .factory('UserAccessService', userAccessNeeds, makeUserAccessService)
  // The roles come with the workspaces: asked for by the first drawing, they would have every screen drawn twice.
  .run(['UserAccessService'], () => {})
