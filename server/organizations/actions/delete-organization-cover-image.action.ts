import { defineAction } from '../../action'
import { changeOrganization } from '../organizations'

export default defineAction('DELETE_ORGANIZATION_COVER_IMAGE', call =>
  changeOrganization(call, call.identifiers.id, { coverImageId: null }),
)
