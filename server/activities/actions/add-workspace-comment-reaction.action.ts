import { defineAction } from '../../action'
import { react } from '../comments'

export default defineAction('ADD_WORKSPACE_COMMENT_REACTION', react)
