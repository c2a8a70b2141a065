export { MenuDialog, MenuEntries, type MenuItem, type MenuItems, MenuToggle } from './menu'
export { moveByKeys } from './move-by-keys'
