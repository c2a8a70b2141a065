import { defineAction } from '../../action'
import { takeReactionBack } from '../comments'

export default defineAction('DEPRECATE_LIST_COMMENT_REACTION', takeReactionBack)
