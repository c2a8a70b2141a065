/*
 * Hands the list's id and the payload to unpublish, which checks the right.
 */
import { defineAction } from '../../action'
import { unpublish } from '../publishing'

export default defineAction('UNPUBLISH_LIST', call => unpublish(call, call.identifiers.id, call.payload))
