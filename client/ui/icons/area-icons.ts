import { icons } from 'virtual:icons'
import drawings from 'virtual:icons/areas'

/** Those that the areas name. Until then the page has the ones of the kit, the shell and the account screens. */
export const addAreaIcons = (): void => void Object.assign(icons, drawings)
