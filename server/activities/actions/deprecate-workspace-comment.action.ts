import { defineAction } from '../../action'
import { deprecateComment } from '../comments'

export default defineAction('DEPRECATE_WORKSPACE_COMMENT', deprecateComment)
