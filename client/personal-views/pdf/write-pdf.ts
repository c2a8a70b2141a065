/** A plain report of entries: their headings, titles and filled fields, in the order of the screen. */
import type { Content, ContentColumns } from 'pdfmake/interfaces'
import { type ElementsTextTemplates, writeElement } from '#client/controls'
import { writeWithName } from '#client/core'
import { drawPdf } from '#client/files'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { getTaskData, isDoneFirst } from '#shared/tasks/tasks'
import { drawBox, printable, staysTogether } from '#shared/text/paper'
import type { FieldsByListId } from '../entries/fields-of-lists'
import type { FieldsOfList, ShownGroup } from '../entries/grouped-entries'

interface Report {
  title: string
  groups: readonly ShownGroup[]
  isGrouped: boolean
  lists: Readonly<Record<number, List>>
  fields: FieldsByListId
  /** Those of a list that are written. */
  filterListElements(given: FieldsOfList): readonly ListElement[]
  templates: ElementsTextTemplates
}

/** Points. */
const indent = 15

const withBox = (isTicked: boolean, stack: Content[]): ContentColumns => ({
  columns: [{ width: indent, canvas: drawBox(isTicked, 4) }, { stack }],
})

function drawEntry(entry: ListEntry, { lists, fields, filterListElements, templates }: Report): Content {
  const list = lists[entry.listId] as List
  const listElements = filterListElements({ list, listElements: fields[entry.listId] ?? [] })
  const taskData = getTaskData({ list, listElements })
  const lines = listElements.flatMap(element => {
    if (element.isPrimary || elementcategoriesById[element.elementcategory]?.isStatic) return []
    const value = writeElement(templates, element, entry)
    return value ? [printable(writeWithName(element.name, value))] : []
  })
  const stack: Content[] = [
    { text: printable(entry.displayString ?? ''), bold: true, fontSize: 14 },
    ...lines.map(text => ({ text, fontSize: 14 })),
  ]
  return {
    margin: [0, 0, 0, 5],
    unbreakable: staysTogether([entry.displayString ?? '', ...lines]),
    stack: taskData ? [withBox(isDoneFirst(entry, taskData), stack)] : stack,
  }
}

export function writePdf(report: Report): Promise<Blob> {
  const { title, groups, isGrouped } = report
  const content = groups.flatMap(({ title: heading, detail, entries }): Content[] => [
    ...(isGrouped
      ? [
          {
            text: printable(detail ? `${heading}, ${detail}` : heading),
            bold: true,
            fontSize: 18,
            margin: [0, 20, 0, 0],
            headlineLevel: 1,
          } satisfies Content,
        ]
      : []),
    ...entries.map(entry => drawEntry(entry, report)),
  ])
  return drawPdf({
    info: { title },
    pageSize: 'A4',
    pageMargins: [60, 75, 60, 75],
    content: [{ text: printable(title), bold: true, fontSize: 24 }, ...content],
  })
}
