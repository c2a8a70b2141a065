/**
 * Whoever is the first to come into a new installation finds something to try everything with. Data in memory is a
 * test's
 * and begins empty.
 */
import { log } from '../log'
import { type AnyCall, defineGuard } from '../routes'
import type { Runtime } from '../runtime'
import { makeSampleWorkspaces } from './sample'

const offered = new WeakMap<Runtime, Promise<void>>()

/** Numbers are never given twice, so this stays known when everything was deleted. */
const isNew = ({ database }: Runtime) =>
  !database.prepare("SELECT 1 FROM sqlite_sequence WHERE name = 'workspaces'").get()

async function offer(call: AnyCall): Promise<void> {
  const { runtime, caller } = call
  if (caller.user && runtime.settings.data !== ':memory:' && isNew(runtime))
    await makeSampleWorkspaces(call, caller.user)
}

export default defineGuard(async call => {
  if (!call.caller.user) return
  // Without it everything works as well.
  const offering = offered.get(call.runtime) ?? offer(call).catch(error => log('Making the sample', error))
  offered.set(call.runtime, offering)
  await offering
})
