export { addAreaIcons } from './area-icons'
export { iconOf } from './class-names.mjs'
export { Icon, loadAllIcons } from './icon'
export type { IconName } from './names'
