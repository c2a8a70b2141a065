/*
 * Hands the list's id and the payload to publish, which checks the right.
 */
import { defineAction } from '../../action'
import { publish } from '../publishing'

export default defineAction('PUBLISH_LIST', call => publish(call, call.identifiers.id, call.payload))
