import { log } from '../log'
import { defineService } from '../service'
import { storeDueOccurrences } from './due-occurrences'

export default defineService(runtime => {
  let round = Promise.resolve()
  const looking = setInterval(() => {
    round = round
      .then(() => storeDueOccurrences(runtime, new Date().toISOString()))
      .catch(error => log('Entries that repeat', error))
  }, 60_000)
  runtime.own(() => {
    clearInterval(looking)
    return round
  })
})
