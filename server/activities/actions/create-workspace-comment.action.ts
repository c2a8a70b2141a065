import { defineAction } from '../../action'
import { createComment } from '../comments'

export default defineAction('CREATE_WORKSPACE_COMMENT', createComment)
