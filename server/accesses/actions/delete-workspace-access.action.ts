/*
 * Binds DELETE_WORKSPACE_ACCESS to removeAccess, shared with lists and organizations.
 */
import { defineAccessAction, removeAccess } from '../sharing'

export default defineAccessAction('DELETE_WORKSPACE_ACCESS', removeAccess)
