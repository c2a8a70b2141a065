import { defineAction } from '../../action'
import { deprecateComment } from '../comments'

export default defineAction('DEPRECATE_LIST_COMMENT', deprecateComment)
