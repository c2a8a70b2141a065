import { defineAction } from '../../action'
import { changeVersion } from '../versions'

export default defineAction('UPDATE_DOCUMENT_VERSION', call => changeVersion(call, { name: call.payload.name }))
