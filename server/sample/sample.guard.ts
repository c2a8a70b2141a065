/**
 * The sample account of a new installation finds something to try everything with. Whoever registers begins with a
 * project of their own. Data in memory is a test's and begins empty.
 */
import type { User } from '#contract/users'
import { log } from '../log'
import { type AnyCall, defineGuard } from '../routes'
import type { Runtime } from '../runtime'
import { makeSampleWorkspaces } from './sample'

/** By the ids of those who came since the server began. */
const offered = new WeakMap<Runtime, Map<number, Promise<void>>>()

/** The colleagues come with the sample, and stay known when everything in it was deleted. */
const isWanted = ({ database }: Runtime, { id }: User) =>
  Boolean(
    database
      .prepare(
        'SELECT 1 FROM users WHERE id = ? AND isSample > 0 AND NOT EXISTS (SELECT 1 FROM users WHERE isSample = 2)',
      )
      .get(id),
  )

async function offer(call: AnyCall, user: User): Promise<void> {
  if (call.runtime.settings.data !== ':memory:' && isWanted(call.runtime, user)) await makeSampleWorkspaces(call, user)
}

export default defineGuard(async call => {
  const { runtime, caller } = call
  if (!caller.user) return
  const byUser = offered.get(runtime) ?? new Map<number, Promise<void>>()
  offered.set(runtime, byUser)
  // Without it everything works as well.
  const offering =
    byUser.get(caller.user.id) ?? offer(call, caller.user).catch(error => log('Making the sample', error))
  byUser.set(caller.user.id, offering)
  await offering
})
