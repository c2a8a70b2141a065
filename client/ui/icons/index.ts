export { iconOf } from './class-names.mjs'
export { Icon } from './icon'
export type { IconName } from './names'
