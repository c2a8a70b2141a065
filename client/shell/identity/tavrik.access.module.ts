import { module } from '#client/core'
import { makeUserAccessService, userAccessNeeds } from './user-access'

export default module('tavrik.access', { requires: ['mobrin.authentication'] }).factory('UserAccessService', userAccessNeeds, makeUserAccessService)
