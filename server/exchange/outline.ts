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

export function makeOutline(
  { list, elements, entries }: ExportedList,
  columns: readonly ExportColumn[],
  options: Options,
): SimpleExport {
  const taskData = options.showTaskCheckbox ? getTaskData({ list, listElements: elements }) : null
  const belowTitle = columns.filter(({ isTitle }) => !isTitle)
  return {
    name: list.name,
    entries: entries.map(entry => ({
      title: entry.displayString || options.untitled,
      ...(taskData && { checked: isDone(entry, taskData) }),
      fields: belowTitle.map(({ name, write }) => ({ name, text: write(entry) })).filter(({ text }) => text),
      checklists: (options.includeChecklists && entry.checklists) || [],
    })),
  }
}

export function writePlain({ name, entries }: SimpleExport): string {
  const blocks = entries.map(({ title, checked, fields, checklists }) => {
    const details = [...fields.map(({ name, text }) => `${name}: ${text}`), writeChecklists(checklists)].filter(Boolean)
    return [(checked === undefined ? '- ' : box(checked)) + title, ...details].join('\n').replaceAll('\n', '\n    ')
  })
  return [name, '', ...blocks].join('\n')
}
