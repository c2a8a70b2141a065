/*
 * Binds DELETE_LIST_ACCESS to removeAccess, which the organization and workspace actions share.
 */
import { defineAccessAction, removeAccess } from '../sharing'

export default defineAccessAction('DELETE_LIST_ACCESS', removeAccess)
