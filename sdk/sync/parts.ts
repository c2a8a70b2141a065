/*
 * Registers the synchronization, built from the collaborators it is handed.
 */
import { defineParts } from '../interfaces'
import { makeSynchronization } from './synchronization'

export default defineParts({ synchronization: collaborators => makeSynchronization(collaborators) })
