import { module } from '#client/core'
import { makePreparedAccessesService } from './prepared-accesses-service'

export default module('tavrik.sharing').factory(
  'PreparedAccessesService',
  ['PageScope', 'ToastService'],
  makePreparedAccessesService,
)
