import { module } from '#client/core'
import { tellOfRestriction } from './organization/tell-of-restriction'

export default module('tavrik.administration').run(['TavrikStore', 'ToastService', 'PageScope'], tellOfRestriction)
