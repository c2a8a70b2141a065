import type { Needs } from '#client/core'

type Storage = Needs<'LocalStorageService'>['LocalStorageService']

const waysKey = 'tavrik-unlocked-places'
const placeAt = (address: string): string | undefined => /^\/[cw]\/[^/?]+/.exec(address)?.[0]

/**
 * Which link opened a place with its password. Guests come back by the address of the list itself, long after the mail with
 * the link is gone. Null forgets it.
 */
export function noteWay(storage: Storage, address: string | undefined, accessAllId: string | null): void {
  const place = placeAt(address ?? '')
  if (!place) return
  const { [place]: _, ...others } = JSON.parse(storage.getItem(waysKey) ?? '{}')
  storage.setItem(waysKey, JSON.stringify(accessAllId ? { ...others, [place]: accessAllId } : others))
}

/** Where a guest is asked for the password of this address once more, if they have given it on this device. */
export function findWayTo(storage: Storage, address: string): { state: string; params: object } | undefined {
  const accessAllId = JSON.parse(storage.getItem(waysKey) ?? '{}')[placeAt(address) ?? '']
  return accessAllId && { state: 'authenticate-password-protected-access', params: { accessAllId, redirect: address } }
}
