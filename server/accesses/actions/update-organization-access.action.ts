/*
 * Binds UPDATE_ORGANIZATION_ACCESS to updateAccess, shared with lists and workspaces.
 */
import { defineAccessAction, updateAccess } from '../sharing'

export default defineAccessAction('UPDATE_ORGANIZATION_ACCESS', updateAccess)
