import { defineAction } from '../../action'
import { copyComment } from '../comments'

export default defineAction('COPY_WORKSPACE_COMMENT_FROM_ACTIVITY', copyComment)
