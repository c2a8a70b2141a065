import { defineAction } from '../../action'
import { createComment } from '../comments'

export default defineAction('CREATE_LIST_ENTRY_COMMENT', createComment)
