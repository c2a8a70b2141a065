/**
 * The kit draws tables with flex boxes, which a scroller can place. These say what they are to people who can't see
 * them.
 */
export const is = {
  /** By its place among all rows, of which the page holds only those in sight. */
  row: (index?: number, isSelected?: boolean) =>
    ({
      role: 'row',
      'aria-rowindex': index === undefined ? undefined : index + 1,
      'aria-selected': isSelected,
    }) as const,
  cell: (isSelected?: boolean) => ({ role: 'gridcell', 'aria-selected': isSelected }) as const,
  /** Of a group. Only in a tree could its row say so. */
  toggleCell: (isExpanded: boolean) => ({ role: 'gridcell', 'aria-expanded': isExpanded }) as const,
  columnHeader: (direction?: string) =>
    ({
      role: 'columnheader',
      'aria-sort': direction ? (/^asc$/i.test(direction) ? 'ascending' : 'descending') : undefined,
    }) as const,
  rowHeader: { role: 'rowheader' },
  nothing: { role: 'presentation' },
} as const
