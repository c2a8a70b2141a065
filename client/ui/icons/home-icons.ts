import { icons } from 'virtual:icons'
import ofHome from 'virtual:icons/home'
import { iconOf } from './class-names.mjs'
import { learnClassNames } from './late-class-names'

export function addHomeIcons(): void {
  Object.assign(icons, ofHome)
  learnClassNames(iconOf)
}
