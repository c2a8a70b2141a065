/** A list to be read from top to bottom, in a mail or on paper: each entry's title, and under it what it holds. */
import type { ExportedList, SimpleExport } from '#contract/list-exchange'
import { box, writeChecklists } from '#shared/exchange/cells'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import type { ExportColumn } from './columns'

interface Options {
  untitled: string
  showTaskCheckbox?: boolean
  includeChecklists?: boolean
}
type OutlinedEntry = SimpleExport['entries'][number]

/** One after the other: together they may be longer than what fits into memory. */
export function* outlineEntries(
  { list, elements, entries }: Omit<ExportedList, 'comments'>,
  columns: readonly ExportColumn[],
  options: Options,
): Generator<OutlinedEntry> {
  const taskData = options.showTaskCheckbox ? getTaskData({ list, listElements: elements }) : null
  const belowTitle = columns.filter(({ isTitle }) => !isTitle)
  for (const entry of entries)
    yield {
      title: entry.displayString || options.untitled,
      ...(taskData && { checked: isDone(entry, taskData) }),
      fields: belowTitle.map(({ name, write }) => ({ name, text: write(entry) })).filter(({ text }) => text),
      checklists: (options.includeChecklists && entry.checklists) || [],
    }
}

function writeBlock({ title, checked, fields, checklists }: OutlinedEntry): string {
  const details = [...fields.map(({ name, text }) => `${name}: ${text}`), writeChecklists(checklists)].filter(Boolean)
  return [(checked === undefined ? '- ' : box(checked)) + title, ...details].join('\n').replaceAll('\n', '\n    ')
}
export function* writePlain(name: string, entries: Iterable<OutlinedEntry>): Generator<string> {
  yield `${name}\n`
  for (const entry of entries) yield `\n${writeBlock(entry)}`
}
