import type { Caller } from '../runtime'

/** An administrator of the platform, who has signed in himself: no key and no outside application in his place. */
export const isStaff = ({ user, delegate }: Caller): boolean => user?.isSuperAdmin === true && !delegate
