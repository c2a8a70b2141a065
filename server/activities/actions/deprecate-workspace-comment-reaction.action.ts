import { defineAction } from '../../action'
import { takeReactionBack } from '../comments'

export default defineAction('DEPRECATE_WORKSPACE_COMMENT_REACTION', takeReactionBack)
