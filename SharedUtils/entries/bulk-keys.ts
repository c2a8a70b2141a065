import { type FieldTypeName, noStaticFields, type ValueKey } from '../elements/element-categories'

const keys = {
  Textfield: 'text',
  Link: 'link',
  Number: 'number',
  Categories: 'categories',
  Persons: 'persons',
  References: 'references',
  Checkbox: 'checked',
  Date: 'date',
  // Whether whole branches belong to the tree.
  Subentries: 'connected',
  Formula: null,
  Files: null,
  Hierarchy: null,
  Dependencies: null,
  ...noStaticFields,
} as const satisfies BulkKeys
type BulkKeys = { readonly [Name in FieldTypeName]: ValueKey<Name> | null }

/** The value that changes when many entries get another one in a field at once. Null: such a field has none to change. */
export const bulkKeys: BulkKeys = keys
export type BulkTypeName = {
  [Name in keyof typeof keys]: (typeof keys)[Name] extends null ? never : Name
}[keyof typeof keys]
