/** Descriptions of what lists and workspaces have in common. */
import { based } from '#contract/base'
import { integer } from '#contract/define'
import { anyJson, isName, optionalText, optionalUuid, uuid } from '#contract/values'
import { apps } from '#shared/apps/apps'

/** It names the values too, for the documentation. */
export const isAmong = (values: object) =>
  Object.assign((value?: unknown) => value === undefined || Object.values(values).includes(value), {
    values: Object.values(values),
  })
const isAppType = isAmong(Object.keys(apps))
const isVisibility = isAmong([0, 1])

export const byId = { id: integer } as const
export const visibility = { type: 'number', customCheck: isVisibility } as const
export const optionalInteger = {
  type: ['number', 'absent'],
  customCheck: (value?: number) => value === undefined || Number.isInteger(value),
} as const
export const optionalFlag = { type: ['boolean', 'absent'] } as const

/** What people change of both. Settings are merged by top-level key. */
export const placeFields = {
  name: { type: ['string', 'absent'], customCheck: isName },
  description: optionalText,
  iconClassNames: optionalText,
  iconColor: optionalText,
  iconBackgroundColor: optionalText,
  settings: { ...anyJson, type: ['object', 'absent'] },
} as const

export const newPlaceFields = {
  /** Given by whoever makes the record, so that nothing is made twice. */
  uuid: { ...uuid, type: ['string', 'absent'] },
  visibility: { type: ['number', 'absent'], customCheck: isVisibility },
  /** The store names its own app. */
  ownerAppType: { type: ['string', 'absent'], customCheck: isAppType },
} as const

/** The one that moves, and the one that is to stand directly before it: -1 for the first place. */
export const reordering = { toSortId: integer, beforeAnchorId: integer, ...based } as const
export const targetApp = { targetAppType: { type: 'string', customCheck: isAppType } } as const
export const pickedFile = { file: { type: 'object' } } as const

/**
 * What a file is brought to a list or folder for: to stay among its files, or to wait for what it is attached to. Where
 * nobody says it, the file stays until whoever brought it attaches it there.
 */
export type UploadPurpose = 'place' | 'attachment'
const purposes: readonly UploadPurpose[] = ['place', 'attachment']
export const uploadToPlace = {
  uuid: optionalUuid,
  purpose: { type: ['string', 'absent'], customCheck: isAmong(purposes) },
} as const
