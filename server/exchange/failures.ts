/** Why imports failed behind their answers. Pages ask soon, so the latest ones are enough, and a restart may forget them. */
import type { FailedImport } from '#contract/list-exchange'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { Runtime } from '../runtime'
import { defineService } from '../service'

const maxKnown = 1000
const known = defineService(() => [] as (FailedImport & { userId: number | null })[])

/** Before the list goes: pages ask as soon as they hear of that. */
export function noteFailure(runtime: Runtime, { uuid, created_by }: List, error: unknown): void {
  const told = error instanceof TavrikError ? error : new TavrikError('UNKNOWN_ERROR')
  const failures = known(runtime)
  failures.push({ userId: created_by ?? null, uuid, error: told.toRecord() })
  failures.splice(0, failures.length - maxKnown)
}

export const readFailures = (runtime: Runtime, userId: number): FailedImport[] =>
  known(runtime).flatMap(({ userId: whose, ...failure }) => (whose === userId ? [failure] : []))
