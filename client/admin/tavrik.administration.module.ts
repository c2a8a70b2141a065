import { module } from '#client/core'
import { showRestrictionToast } from './organization/restriction-toast'

export default module('tavrik.administration', { requires: ['tavrik.ui', 'mobrin.authentication'] }).run(
  ['TavrikStore', 'AuthenticationService', 'ToastService', 'PageScope'],
  showRestrictionToast,
)
