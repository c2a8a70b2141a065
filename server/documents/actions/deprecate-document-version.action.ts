import { defineAction } from '../../action'
import { changeVersion } from '../versions'

export default defineAction('DEPRECATE_DOCUMENT_VERSION', call => changeVersion(call, { deprecated_at: call.now }))
