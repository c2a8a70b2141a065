/*
 * Binds DELETE_ORGANIZATION_ACCESS to removeAccess, shared with lists and workspaces.
 */
import { defineAccessAction, removeAccess } from '../sharing'

export default defineAccessAction('DELETE_ORGANIZATION_ACCESS', removeAccess)
