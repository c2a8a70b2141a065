/** Descriptions of values that many areas have. */
import { integer } from '#contract/define'

/** Names go along with everything that is told of a record. */
const maxNameLength = 10_000
export const isName = (name?: string) => name === undefined || (name.trim() !== '' && name.length <= maxNameLength)
export const name = { type: 'string', customCheck: isName, max: maxNameLength } as const
export const optionalText = { type: ['string', 'null', 'absent'], max: 100_000 } as const

export const isTimezone = (name?: string) => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}

/** The form that `createUUID` gives. Any other text could be a short id, or the name of something that every object has. */
export const isUuid = (text: unknown): boolean =>
  typeof text === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(text)
/** The server checks the form of those that an action brings. */
export const uuid = { type: 'string', max: 100 } as const
/** Of a record that a request makes, unless the server shall choose one. */
export const optionalUuid = {
  type: ['string', 'absent'],
  customCheck: (given?: string) => given === undefined || isUuid(given),
} as const

/** So many entries can be named, or made, in one request. */
export const maxEntriesPerRequest = 200_000
export const uuids = { type: 'array', items: uuid } as const
export const allIds = { type: 'array', items: { type: ['string', 'number'] } } as const
export const ids = { type: 'array', items: integer } as const
/** Settings and the like: whatever JSON holds. */
export const anyJson = { type: 'object', isAnyJson: true } as const
export const optionalObject = { type: ['object', 'null', 'absent'], isAnyJson: true } as const
