import type { Caller } from '../runtime'

/** An administrator of the platform, who has signed in themselves: no key and no outside application in their place. */
export const isStaff = ({ user, delegate }: Caller): boolean => user?.isSuperAdmin === true && !delegate
