import { defineAction } from '../../action'
import { copyComment } from '../comments'

export default defineAction('COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY', copyComment)
