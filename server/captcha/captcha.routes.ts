import { TavrikError } from '#shared/errors/errors'
import { countAsking } from '../links/count-asking'
import { defineRoutes } from '../routes'
import { makeChallenge, trySolution } from './challenges'

const refusals = {
  wrong: 'These are not the digits in the picture.',
  over: 'This picture does not hold any more. Ask for a new one.',
}

export default defineRoutes({
  'POST captcha/challenges'(call) {
    countAsking(call, 'captcha')
    return makeChallenge(call.database)
  },
  'POST captcha/solutions'({ database, body }) {
    const verdict = trySolution(database, body.key, body.solution)
    if (verdict !== 'right')
      throw new TavrikError(
        verdict === 'wrong' ? 'HASH_INVALID' : 'TIMESTAMP_INVALID',
        refusals[verdict],
        refusals[verdict],
      )
  },
})
