/**
 * What comes over a border is checked here, against its description; what the caller got wrong is told to the caller.
 */
import { type ActionName, type ActionObject, findAction } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { type Descriptions, type ParametersOf, ValidationError, validateParameters } from '#shared/utils/validate'

/** Without what nobody asked for: what that was is neither logged nor kept. */
function pickDescribed(given: unknown, descriptions: Descriptions): unknown {
  if (typeof given !== 'object' || given === null || Array.isArray(given)) return given
  for (const name in given) {
    if (Object.hasOwn(descriptions, name)) continue
    const known = Object.keys(descriptions).filter(each => Object.hasOwn(given, each))
    return Object.fromEntries(known.map(each => [each, given[each as keyof typeof given]]))
  }
  return given
}

function leaveOut(value: unknown, [name = '', ...below]: readonly string[]): unknown {
  if (typeof value !== 'object' || value === null || !Object.hasOwn(value, name)) return value
  const { [name]: held, ...others } = value as Record<string, unknown>
  return below.length ? { ...others, [name]: leaveOut(held, below) } : others
}

function withoutServerFields(given: unknown, descriptions: Descriptions): unknown {
  let left = given
  for (const [name, { serverWrites = [] }] of Object.entries(descriptions))
    for (const path of serverWrites) {
      const value = (left as Record<string, unknown> | null | undefined)?.[name]
      const others = leaveOut(value, path.split('.'))
      if (others !== value) left = { ...(left as object), [name]: others }
    }
  return left
}

export function checked<D extends Descriptions>(given: unknown, descriptions: D): ParametersOf<D> {
  try {
    return validateParameters(withoutServerFields(pickDescribed(given, descriptions), descriptions), descriptions)
  } catch (error) {
    throw error instanceof ValidationError ? new TavrikError('API_VALIDATION_FAILED', error.message) : error
  }
}

/** The action with its defaults filled in. */
export function checkAction<Name extends ActionName>(given: {
  action: Name
  identifiers?: unknown
  payload?: unknown
}): ActionObject<Name> {
  const description = findAction(given.action)
  if (!description) throw new TavrikError('NOT_FOUND', `There is no action ${given.action}`)
  const { identifiers, payload } = description
  return {
    action: given.action,
    identifiers: checked(given.identifiers, identifiers),
    payload: payload ? checked(given.payload, payload) : given.payload,
  } as ActionObject<Name>
}
