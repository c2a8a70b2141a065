import { icons } from 'virtual:icons'
import ofAreas from 'virtual:icons/areas'

/** The icons that the areas name. Until then the page has those of the account screens and of home. */
export const addAreaIcons = (): void => void Object.assign(icons, ofAreas)
