import { defineAction } from '../../action'
import { changeOrganization } from '../organizations'

export default defineAction('DELETE_ORGANIZATION_IMAGE', call =>
  changeOrganization(call, call.identifiers.id, { imageId: null }),
)
