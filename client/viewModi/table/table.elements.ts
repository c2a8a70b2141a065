import { defineElements } from '#client/shell'

const tableElements = defineElements({ 'tavrik-table-view': () => import('./table-view').then(file => file.TableView) })
export default tableElements

declare module '#client/shell' {
  interface Elements extends TableElements {}
}
type TableElements = typeof tableElements
