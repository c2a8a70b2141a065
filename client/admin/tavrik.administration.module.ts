import { module } from '#client/core'
import { tellOfRestriction } from './organization/tell-of-restriction'

export default module('tavrik.administration', { requires: ['tavrik.ui'] }).run(
  ['TavrikStore', 'AuthenticationService', 'ToastService', 'PageScope'],
  tellOfRestriction,
)
