/*
 * Starts the tidying of a database's held lists and passes own the function that stops it.
 */
import { defineService } from '../service'
import { heldLists, keepTidy } from './held-lists'

export default defineService(({ database, own }) => own(keepTidy(heldLists(database))))
