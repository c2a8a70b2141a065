/** Compares what an action made here with what the server answered. */
import type { Stored } from '#contract/lists'

/** Only the server gives these. */
const givenByServer = ['id', 'shortId', 'created_at'] as const satisfies (keyof Stored)[]

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** Time stamps and what only the server gives aside: of a time it matters only whether there is one. */
export function isAsMade(made: unknown, answered: unknown): boolean {
  if (made === answered || (made ?? null) === (answered ?? null)) return true
  if (!isRecord(made) || !isRecord(answered) || Array.isArray(made) !== Array.isArray(answered)) return false
  if (Array.isArray(made) && made.length !== answered.length) return false
  for (const key of Object.keys({ ...made, ...answered })) {
    if (key === 'id' || key === 'shortId') continue
    if (key.endsWith('_at') ? Boolean(made[key]) !== Boolean(answered[key]) : !isAsMade(made[key], answered[key]))
      return false
  }
  return true
}

/** A record that was changed again since, with what the server gave it meanwhile. */
export function withServerValues<T>(changed: T, answered: unknown): T {
  if (!isRecord(changed) || !isRecord(answered)) return changed
  const given = givenByServer.filter(key => answered[key] !== undefined && answered[key] !== changed[key])
  return given.length ? { ...changed, ...Object.fromEntries(given.map(key => [key, answered[key]])) } : changed
}
