/*
 * Binds UPDATE_WORKSPACE_ACCESS to updateAccess, shared with lists and organizations.
 */
import { defineAccessAction, updateAccess } from '../sharing'

export default defineAccessAction('UPDATE_WORKSPACE_ACCESS', updateAccess)
