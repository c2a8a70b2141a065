import { defineAction } from '../../action'
import { listImages } from '../images'

export default defineAction('DELETE_LIST_COVER_IMAGE', call =>
  listImages.remove(call, call.identifiers.id, 'coverImageId'),
)
