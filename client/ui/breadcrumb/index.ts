export { Breadcrumb } from './breadcrumb'
export type { PathEntry } from './shorten-path'
