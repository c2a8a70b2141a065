/** Points around what stands in a table. */
export const cellPadding = 4.25

/** Tables name these by `layout`. */
export const tableLayouts = {
  quiet: {
    hLineWidth: (line: number) => (line === 0 ? 0 : 0.5),
    vLineWidth: () => 0,
    hLineColor: (line: number) => (line === 1 ? '#5f6672' : '#dcdfe4'),
    paddingLeft: () => cellPadding,
    paddingRight: () => cellPadding,
    paddingTop: () => 3,
    paddingBottom: () => 3,
  },
}
