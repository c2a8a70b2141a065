export { ActionSheet } from './action-sheet'
export { MenuDialog, type MenuItem, type MenuItems, MenuToggle } from './menu'
