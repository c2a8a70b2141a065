/**
 * What somebody had before them when they changed something that others can change, too: one value, which every such change
 * carries, whichever screen, key or menu it comes from. `SharedUtils/utils/merge.ts` decides by it what stays of both.
 */
import { omit, pickBy } from 'es-toolkit'
import { maxEntriesPerRequest, uuids } from '#contract/values'

export interface Base<Values = object> {
  /** What stood there, by the names that the change writes. Of a change of many entries: by their uuids. */
  values?: Values | undefined
  /** Until when they knew what others did, by the server's clock. */
  until?: string | undefined
  /**
   * What they have changed themselves since then, and saw. Without it, all counts that they changed last: also what somebody
   * put below an entry that they archived.
   */
  own?: readonly unknown[] | undefined
  /**
   * They take back what they did: what somebody else has made of it since stays. `step`: what followed from it is taken back
   * beside it, so nothing follows again. `value`: only this value, as from the history of an entry.
   */
  undoes?: 'step' | 'value' | undefined
}

const optionalUuids = { ...uuids, type: ['array', 'absent'], max: maxEntriesPerRequest } as const
const optionalText = { type: ['string', 'absent'], max: 100 } as const
const optionalFlag = { type: ['boolean', 'absent'] } as const
const optionalValues = { type: ['object', 'absent'], values: { type: 'any' }, max: maxEntriesPerRequest } as const
const isUndoing = (given?: string) => given === undefined || given === 'step' || given === 'value'

/** For the payload of a change of what is there already. */
export const based = {
  base: {
    type: ['object', 'absent'],
    fields: {
      values: optionalValues,
      until: optionalText,
      own: optionalUuids,
      undoes: { type: ['string', 'absent'], customCheck: isUndoing },
    },
  },
} as const

/** The same in the names of changes that still wait on devices, and of other programs. Editors say `seen` alone. */
const formerNames = {
  seen: optionalValues,
  isUndo: optionalFlag,
  keepsSubtasks: optionalFlag,
  knownUntil: optionalText,
  changedSince: optionalUuids,
} as const
export const basedAsBefore = { ...based, ...formerNames } as const

export interface Based<Values = object> {
  base?: Base<Values> | undefined
  seen?: Values | undefined
  isUndo?: boolean | undefined
  keepsSubtasks?: boolean | undefined
  knownUntil?: string | undefined
  changedSince?: readonly unknown[] | undefined
}
const names = ['base', ...Object.keys(formerNames)] as (keyof Based)[]

export function baseOf<Values = object>(payload: object): Base<Values> {
  const { base, seen, isUndo, keepsSubtasks, knownUntil, changedSince } = payload as Based<Values>
  const undoes = isUndo || keepsSubtasks ? 'step' : undefined
  const former: Base<Values> = { values: seen, until: knownUntil, own: changedSince, undoes }
  return pickBy({ ...former, ...pickBy(base ?? {}, isGiven) }, isGiven) as Base<Values>
}
const isGiven = (value: unknown) => value !== undefined
/** What the change writes. */
export const withoutBase = <Payload extends object>(payload: Payload) =>
  omit(payload, names as never[]) as Omit<Payload, keyof Based>
