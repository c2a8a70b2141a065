import { defineAction } from '../../action'
import { react } from '../comments'

export default defineAction('ADD_LIST_COMMENT_REACTION', react)
