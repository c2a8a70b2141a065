export { ActionSheet } from './action-sheet'
export { MenuDialog, MenuEntries, type MenuItem, type MenuItems, MenuToggle } from './menu'
