import { TavrikError } from '#shared/errors/errors'

/** The server may have done what was asked, or not: no answer came, or that of something between us and the server. */
export const isUnanswered = (error: unknown): boolean =>
  ['NOT_AVAILABLE_OFFLINE', 'UNKNOWN_ERROR'].includes(TavrikError.from(error).key)
