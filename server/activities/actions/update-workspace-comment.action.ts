import { defineAction } from '../../action'
import { updateComment } from '../comments'

export default defineAction('UPDATE_WORKSPACE_COMMENT', updateComment)
