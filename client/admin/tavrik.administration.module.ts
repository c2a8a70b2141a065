import { module } from '#client/core'
import { tellOfRestriction } from './organization/tell-of-restriction'

export default module('tavrik.administration', { requires: ['tavrik.ui', 'mobrin.authentication'] }).run(
  ['TavrikStore', 'AuthenticationService', 'ToastService', 'PageScope'],
  tellOfRestriction,
)
