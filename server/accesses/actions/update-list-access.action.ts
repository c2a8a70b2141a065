/*
 * Binds UPDATE_LIST_ACCESS to updateAccess, shared with organizations and workspaces.
 */
import { defineAccessAction, updateAccess } from '../sharing'

export default defineAccessAction('UPDATE_LIST_ACCESS', updateAccess)
