/** The palette of categories, tags, charts and calendars. Stored categories hold the colours. */

export interface CategoryColor {
  readonly colorHex: string
  /** The colours of a task list's categories. */
  readonly taskAddonTodoColor?: true
  readonly taskAddonInProgressColor?: true
  readonly taskAddonDoneColor?: true
  /** Neither the plain picker nor chance offers it. */
  readonly showOnlyInExtendedPicker?: true
}

export const categoryColors: readonly CategoryColor[] = [
  { colorHex: '#43bfff' },
  { colorHex: '#0089d1', taskAddonTodoColor: true },
  { colorHex: '#007aff' },
  { colorHex: '#00336d' },
  { colorHex: '#4c064a' },
  { colorHex: '#a70fa3' },
  { colorHex: '#92278f', taskAddonInProgressColor: true },
  { colorHex: '#ed008a' },
  { colorHex: '#ff6ebf' },
  { colorHex: '#ffb2ee' },
  { colorHex: '#6e40e2' },
  { colorHex: '#0652a7' },
  { colorHex: '#00404e' },
  { colorHex: '#005b61' },
  { colorHex: '#439ba1' },
  { colorHex: '#34c77c' },
  { colorHex: '#80e079' },
  { colorHex: '#036e14' },
  { colorHex: '#3ba744', taskAddonDoneColor: true },
  { colorHex: '#58bb89' },
  { colorHex: '#a7d43d' },
  { colorHex: '#ffc600' },
  { colorHex: '#ffb900' },
  { colorHex: '#fb7125' },
  { colorHex: '#fa8b1d' },
  { colorHex: '#fcb183' },
  { colorHex: '#ff92a0' },
  { colorHex: '#ff2540' },
  { colorHex: '#f33149' },
  { colorHex: '#9d0013' },
  { colorHex: '#d8c48d' },
  { colorHex: '#7f7f7f' },
  { colorHex: '#181716', showOnlyInExtendedPicker: true },
  { colorHex: '#ffffff', showOnlyInExtendedPicker: true },
  { colorHex: '#000000', showOnlyInExtendedPicker: true },
]

/** The colour of the category that comes to a field with so many: the palette in turn. */
export const getColorForNewCategory = (numberOfCategories: number): CategoryColor =>
  categoryColors[numberOfCategories % categoryColors.length] as CategoryColor
