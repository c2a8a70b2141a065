export { MenuDialog, MenuEntries, type MenuItem, type MenuItems, MenuToggle } from './menu'
