/**
 * Checks an object of parameters against its description, and gives the description a type.
 * The one check at every border: page, store and server run it on the same descriptions.
 * It runs on every action and load, so what a description asks is worked out once: keep descriptions in constants.
 */

/** A method's type, because one can be passed with any parameters and still be called. */
type Callable = { call(...given: unknown[]): unknown }['call']

const typeChecks = {
  number: (value: unknown): value is number => typeof value === 'number' && !Number.isNaN(value),
  string: (value: unknown): value is string => typeof value === 'string',
  boolean: (value: unknown): value is boolean => typeof value === 'boolean',
  object: (value: unknown): value is object => typeof value === 'object' && value !== null,
  array: (value: unknown): value is unknown[] => Array.isArray(value),
  function: (value: unknown): value is Callable => typeof value === 'function',
  null: (value: unknown): value is null => value === null,
  absent: (value: unknown): value is undefined => value === undefined,
  any: (_value: unknown): _value is unknown => true,
  date: (value: unknown): value is Date => value instanceof Date,
  /** Beside `number`, for what may turn out unreadable. */
  NaN: (value: unknown): value is number => Number.isNaN(value),
}
type TypeChecks = typeof typeChecks
export type TypeName = keyof TypeChecks

export interface Description {
  type?: TypeName | readonly TypeName[]
  /** The most characters of a text, items of an array, or keys of an object. */
  max?: number
  /** What each item of an array is. Such an array holds at most `usualMaxItems`, unless `max` says otherwise. */
  items?: Description
  /** The fields of an object that has named ones. */
  fields?: Descriptions
  /** What stands under each key of an object whose keys are free. */
  values?: Description
  /** Any JSON: settings and the like, which only their own area reads. */
  isAnyJson?: true
  /** Taken as it is for an absent value, never for null. One that is itself undefined makes the parameter optional. */
  default?: unknown
  /**
   * What only the server writes below this value, by its path. Pages send it back with the rest: it is taken out of each
   * request, and what is stored stays.
   */
  serverWrites?: readonly string[]
  /** A password, code or token: it is sent, but never stored, told or logged. */
  isSecret?: true
  /** Only the answer false refuses. */
  customCheck?(value: never): unknown
}
export type Descriptions = Readonly<Record<string, Description>>

const usualMaxItems = 10_000

type TypeNamed<Name> = Name extends TypeName
  ? TypeChecks[Name] extends (value: unknown) => value is infer T
    ? T
    : never
  : never
type ValueOf<D extends Description> = D['type'] extends readonly (infer Name)[]
  ? TypeNamed<Name>
  : D['type'] extends TypeName
    ? TypeNamed<D['type']>
    : unknown
type Optional<D extends Descriptions> = {
  [Name in keyof D]: D[Name] extends { default: unknown }
    ? Name
    : D[Name] extends { type: unknown }
      ? undefined extends ValueOf<D[Name]>
        ? Name
        : never
      : never
}[keyof D]
type Filled<D extends Descriptions> = {
  [Name in keyof D]: D[Name] extends { default: infer Value } ? (undefined extends Value ? never : Name) : never
}[keyof D]
/** What a caller may pass for these descriptions. */
export type ParametersOf<D extends Descriptions> = { [Name in Exclude<keyof D, Optional<D>>]: ValueOf<D[Name]> } & {
  [Name in Optional<D>]?: ValueOf<D[Name]>
}
/** The same after the check, with the defaults filled in. */
export type CheckedParametersOf<D extends Descriptions> = ParametersOf<D> & { [Name in Filled<D>]: ValueOf<D[Name]> }

export class ValidationError extends Error {
  override name = 'ValidationError'
}

/** Stands for every value in messages and logs: those reach answers, files and other people. */
const hiddenValue = '[hidden]'

interface Check {
  default: unknown
  /** What is wrong with the value, if anything. */
  findFault(value: unknown): string | undefined
}

/** As JSON has them: neither a list nor bytes nor a date. */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' &&
  value !== null &&
  !Array.isArray(value) &&
  !ArrayBuffer.isView(value) &&
  !(value instanceof Date)

/** Finds the first thing inside a value, or about its size, that its description does not allow. */
function makeInnerCheck(
  name: string,
  { type, max, items, fields, values, isAnyJson }: Description,
): Check['findFault'] {
  const itemCheck = items && makeCheck('an item', items)
  const valueCheck = values && makeCheck('a value', values)
  const fieldChecks = Object.entries(fields ?? {}).map(
    ([field, described]) => [field, makeCheck(field, described)] as const,
  )
  const isNamed = Boolean(values || fields || isAnyJson)
  // A list passes for an object; one whose fields are described is none.
  const isNoList = Boolean(values || fields) && !items && ![type].flat().includes('array')
  const most = max ?? (items ? usualMaxItems : Number.POSITIVE_INFINITY)
  const isTooLong = (length: number) => (length > most ? `${name} is longer than ${most}` : undefined)
  const findWithin = (inner: readonly unknown[], check: Check | undefined) => {
    for (const each of check ? inner : []) {
      const fault = check?.findFault(each)
      if (fault) return `${name} is wrong inside: ${fault}`
    }
    return undefined
  }

  return value => {
    if (typeof value === 'string') return isTooLong(value.length)
    if (isNoList && Array.isArray(value)) return `${name} is not an object with named fields`
    if (Array.isArray(value)) return isTooLong(value.length) ?? findWithin(value, itemCheck)
    if (!isNamed || typeof value !== 'object' || value === null) return undefined
    if (!isRecord(value)) return `${name} is not an object with named fields`
    for (const [field, check] of fieldChecks) {
      const fault = findWithin([value[field] ?? check.default], check)
      if (fault) return fault
    }
    return max === undefined && !valueCheck
      ? undefined
      : (isTooLong(Object.keys(value).length) ?? findWithin(Object.values(value), valueCheck))
  }
}

function makeCheck(name: string, description: Description | null | undefined): Check {
  if (!description)
    return { default: undefined, findFault: () => `Invalid description of parameter. ${name}:${description}` }
  const { type, customCheck } = description
  const types: readonly string[] | undefined =
    typeof type === 'string' ? [type === 'NaN' ? type : type.toLowerCase()] : type
  const isOptional = 'default' in description || types?.some(each => each === 'absent' || each === 'any')

  const findTypeFault = (value: unknown) => {
    if (!types) return undefined
    for (const each of types) {
      if (!Object.hasOwn(typeChecks, each)) return `Unsupported type: ${each}`
      if (typeChecks[each as TypeName](value)) return undefined
    }
    return `${name} is not of type ${types.join(' or ')}. Got value: ${hiddenValue} of type ${typeof value}`
  }
  const findInnerFault = makeInnerCheck(name, description)
  return {
    default: description.default,
    findFault(value) {
      if (value === undefined && !isOptional) return `${name} is required`
      const fault = value === undefined ? undefined : (findTypeFault(value) ?? findInnerFault(value))
      if (fault) return fault
      return customCheck?.(value as never) === false
        ? `${name} did not pass custom check. Got value: ${hiddenValue}`
        : undefined
    },
  }
}

const knownChecks = new WeakMap<Descriptions, readonly (readonly [string, Check])[]>()
function checksOf(descriptions: Descriptions) {
  let checks = knownChecks.get(descriptions)
  if (!checks) {
    checks = Object.entries(descriptions).map(([name, description]) => [name, makeCheck(name, description)] as const)
    knownChecks.set(descriptions, checks)
  }
  return checks
}

/**
 * Returns the very object it was given, or a copy where a default had to be filled in. Throws one error that names
 * every fault.
 */
export function validateParameters<D extends Descriptions>(given: unknown, descriptions: D): CheckedParametersOf<D> {
  if (typeof descriptions !== 'object' || descriptions === null)
    throw new ValidationError('paramDescriptions is required')
  const original = (given ?? {}) as Record<string, unknown>
  if (typeof original !== 'object' || Array.isArray(original))
    throw new ValidationError('The parameters are not an object with named fields')
  for (const name of Object.keys(original))
    if (!Object.hasOwn(descriptions, name) || !descriptions[name])
      console.warn('You passed an unexpected parameter:', name)

  let checked = original
  const faults: string[] = []
  for (const [name, check] of checksOf(descriptions)) {
    if (checked[name] === undefined && check.default !== undefined) {
      if (checked === original) checked = { ...original }
      checked[name] = check.default
    }
    const fault = check.findFault(checked[name])
    if (fault) faults.push(fault)
  }
  // Thrown, not logged as well: the server refuses input from outside with it, and that must not fill its log.
  if (faults.length) throw new ValidationError(faults.join(', '))
  return checked as CheckedParametersOf<D>
}
