import { TavrikError } from '#shared/errors/errors'

/** In the one form in which times can be compared as texts. */
export function readTime(name: string, given: unknown): string {
  const time = typeof given === 'string' || given instanceof Date ? new Date(given) : undefined
  const written = time && !Number.isNaN(time.getTime()) ? time.toISOString() : ''
  if (!/^\d{4}-/.test(written)) throw new TavrikError('API_VALIDATION_FAILED', `${name} is no time`)
  return written
}
