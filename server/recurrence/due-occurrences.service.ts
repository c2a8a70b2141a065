/*
 * Looks for due occurrences again and again, a minute after the last look was done, so that looks
 * don't overlap.
 */
import { defineWorker } from '../worker'
import { storeDueOccurrences } from './due-occurrences'

const pauseBetweenLooks = 60_000

export default defineWorker({
  about: 'Entries that repeat',
  next: (_, { doneAt }) => [{ key: 'look', at: doneAt + pauseBetweenLooks }],
  work: (_, { runtime }) => storeDueOccurrences(runtime, new Date().toISOString()),
})
