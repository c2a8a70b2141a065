/** Any of a table's values: `ValueOf<typeof textTypes>` is 'plain' | 'html' | 'markdown'. */
export type ValueOf<Table> = Table[keyof Table]
