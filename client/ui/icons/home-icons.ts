import { icons } from 'virtual:icons'
import ofHome from 'virtual:icons/home'

export const addHomeIcons = (): void => void Object.assign(icons, ofHome)
