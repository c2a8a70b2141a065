/** The groups as a table: a row for each, its groups right below it. */
import { type Services, TavrikCSVService, text } from '#client/core'
import type { ChartAxis } from '../chart/axes'
import type { Amounts, GroupMeasure, GroupTree, TreeGroup } from './group-tree'

interface Input {
  tree: GroupTree
  axes: readonly ChartAxis[]
  measure: GroupMeasure
}

/** The columns of one colour are named after it, and stand in the order of their size, as the groups do. */
export function exportGroupedBarChartAsCSV({ tree, axes, measure }: Input, write: (number: number) => string) {
  // Sorted by the totals of the whole tree, so the columns stay the same for all rows. Colours of
  // equal size keep the order of the map.
  const colors = [...tree.colors].toSorted(([, a], [, b]) => b[measure] - a[measure]).map(([value]) => value)
  const entries = text('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL', { entryType: 'other' })
  const hours = text('WORKLOAD')
  // `figures` has to fill the cells in this same order: entries, hours, entries by colour, hours
  // by colour. Two axes and three colours make 2 + 2 + 6 = 10 columns.
  const fields = [
    ...axes.map(({ name }) => name),
    ...[entries, hours],
    ...[entries, hours].flatMap(name => colors.map(value => `${tree.colorAxis?.label(value)} ${name}`)),
  ]
  // A colour that the group lacks is written as 0, so that no cell shifts to the left.
  const figures = ({ count, hours: sum, colors: own }: Amounts & Pick<GroupTree, 'colors'>) => [
    ...[count, sum].map(write),
    ...colors.map(value => write(own.get(value)?.count ?? 0)),
    ...colors.map(value => write(own.get(value)?.hours ?? 0)),
  ]
  // The name stands in the column of the group's own axis; the names of its parents are not
  // repeated.
  const rowsOf = (group: TreeGroup): string[][] => [
    [...axes.map(axis => (axis.key === group.axis.key ? group.name : '')), ...figures(group)],
    ...group.groups.flatMap(rowsOf),
  ]
  // The total row comes first, with its label in the first axis column.
  const whole = [...axes.map(() => ''), ...figures(tree)]
  whole[0] = text('WIDGETS.ALL')
  return { fields, data: [whole, ...tree.groups.flatMap(rowsOf)] }
}

export async function downloadCSV(
  { downloadBlob }: Services['TavrikFileService'],
  table: ReturnType<typeof exportGroupedBarChartAsCSV>,
): Promise<void> {
  // A comma is used where no default delimiter is set.
  const { delimiter } = TavrikCSVService.getDefaultExportDelimiter()
  const csv = await TavrikCSVService.stringify(table, { delimiter: delimiter ?? ',' })
  await downloadBlob({ blob: TavrikCSVService.makeCSVBlob(csv), filename: 'Export.csv' })
}
