/** What an organization can be set to. Each setting is obeyed somewhere, so nothing gets in that nobody understands. */
import { checked } from '#contract/check'
import type { OrganizationSettings } from '#contract/organizations'
import { activityModes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { admits, isAddressRange } from '../rights/borders'
import type { AnyCall } from '../routes'

const flag = { type: ['boolean', 'absent'] } as const
const flags = { type: ['object', 'absent'], values: { type: 'boolean' }, max: 100 } as const
const maxAddresses = 1000

const described = {
  hideAppSelector: flag,
  hideActivityTimestamps: flag,
  preventExternalUserAccesses: flag,
  hideActivitiesInMode: {
    ...flags,
    customCheck: (modes?: object) => Object.keys(modes ?? {}).every(mode => Object.hasOwn(activityModes, mode)),
  },
  installableApps: flags,
  ipAddressRestrictions: {
    type: ['array', 'absent'],
    max: 10,
    items: {
      type: 'object',
      fields: {
        addresses: {
          type: 'array',
          max: maxAddresses,
          items: { type: 'string', max: 100, customCheck: isAddressRange },
        },
      },
    },
  },
} as const

/** Throws for a setting that is unknown or malformed, and for a list of addresses that would shut out who sends it. */
export function checkSettings({ address }: Pick<AnyCall, 'address'>, given: object): OrganizationSettings {
  const unknown = Object.keys(given).find(name => !Object.hasOwn(described, name))
  if (unknown !== undefined) throw new TavrikError('API_VALIDATION_FAILED', 'There is no such setting')
  const settings = checked(given, described) as OrganizationSettings
  const rules = settings.ipAddressRestrictions ?? []
  const addresses = rules.flatMap(rule => rule.addresses)
  if (rules.length && !admits(addresses, address))
    throw new TavrikError(
      'API_VALIDATION_FAILED',
      'The addresses would shut out whoever sends them',
      `These addresses would shut you out: you are at ${address}. Add that address first.`,
    )
  return settings
}
