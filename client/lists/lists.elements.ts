/*
 * Ties element tags to dynamic imports, so that the code of each is fetched when its loader is
 * called.
 */
import { defineElements } from '#client/shell'

const listElements = defineElements({
  'tavrik-badge': () => import('./card').then(file => file.EntryCard),
  'tavrik-list-badge': () => import('./buttons/list-badge').then(file => file.ListBadge),
  'tavrik-global-add-entry': () => import('./entries/add-from-address').then(file => file.AddFromAddress),
  'tavrik-file-badge': () => import('./buttons/file-badge').then(file => file.FileBadge),
})
export default listElements

declare module '#client/shell' {
  // Merged from the map itself, so a tag added above needs no second declaration.
  interface Elements extends ListElements {}
}
type ListElements = typeof listElements
