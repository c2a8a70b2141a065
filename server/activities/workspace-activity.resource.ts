/*
 * Answers reads of the WORKSPACE_ACTIVITY resource by handing them to readSeen.
 */
import { defineResource } from '../resource'
import { readSeen } from './comments'

export default defineResource('WORKSPACE_ACTIVITY', { read: readSeen })
