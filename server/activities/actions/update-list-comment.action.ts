import { defineAction } from '../../action'
import { updateComment } from '../comments'

export default defineAction('UPDATE_LIST_COMMENT', updateComment)
