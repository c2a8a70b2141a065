/** Why runs of automations fail. The history keeps the words for developers; people read their own for them. */
import { TavrikErrorCodes } from '../errors/errors'

export const runFailures = {
  TRIGGER_BROKEN: 'The trigger of this automation can’t be read',
  TRIGGER_TOO_SLOW: 'The trigger of this automation takes too long',
  OWNER_GONE: 'Whoever saved these steps is gone',
  LIST_OUT_OF_SIGHT: 'Whoever saved these steps may not see this list any more',
  LONG_CHAIN: 'Too many automations have set each other off',
  ENTRY_GONE: 'There is no such entry',
  PEOPLE_GONE: 'Nobody whom this action names is in the list any more',
  LABELS_GONE: 'No label that this action names can be chosen any more',
  OTHER_CURRENCY: 'This action takes an amount over to a field of another currency',
  FIELD_GONE: TavrikErrorCodes.LIST_ELEMENT_NOT_FOUND.description,
  NOT_ALLOWED: TavrikErrorCodes.FORBIDDEN.description,
} as const

export const findRunFailure = (message: string | undefined) =>
  (Object.keys(runFailures) as (keyof typeof runFailures)[]).find(name => runFailures[name] === message)
