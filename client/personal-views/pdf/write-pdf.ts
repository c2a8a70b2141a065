/** A plain report of entries: their headings, titles and filled fields, in the order of the screen. */
import pdfMake from 'pdfmake/build/pdfmake'
import fonts from 'pdfmake/build/vfs_fonts'
import type { Content, ContentColumns } from 'pdfmake/interfaces'
import { type ElementsTextTemplates, writeElement } from '#client/controls'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { getTaskData, isDoneFirst } from '#shared/tasks/tasks'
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
const [boxSize, indent] = [10, 15]
/** The library takes for ever to break a very long word, and the font has accents only together with their letters. */
const printable = (text: string) => text.normalize().replace(/\S{60}(?=\S)/gu, '$&\u200b')

function withBox(isTicked: boolean, stack: Content[]): ContentColumns {
  const box = { type: 'rect', x: 0, y: 4, w: boxSize, h: boxSize, r: 3, lineWidth: 0.8, lineColor: '#000000' } as const
  const points = [
    { x: 2.4, y: 9.2 },
    { x: 4.4, y: 11.2 },
    { x: 7.8, y: 6.8 },
  ]
  const tick = { type: 'polyline', lineWidth: 1.2, lineColor: '#000000', points } as const
  return { columns: [{ width: indent, canvas: isTicked ? [box, tick] : [box] }, { stack }] }
}

function drawEntry(entry: ListEntry, { lists, fields, filterListElements, templates }: Report): Content {
  const list = lists[entry.listId] as List
  const listElements = filterListElements({ list, listElements: fields[entry.listId] ?? [] })
  const taskData = getTaskData({ list, listElements })
  const lines = listElements.flatMap(element => {
    if (element.isPrimary || elementcategoriesById[element.elementcategory]?.isStatic) return []
    const value = writeElement(templates, element, entry)
    return value ? [{ text: printable(`${element.name}: ${value}`), fontSize: 14 }] : []
  })
  const stack: Content[] = [{ text: printable(entry.displayString ?? ''), bold: true, fontSize: 14 }, ...lines]
  return { margin: [0, 0, 0, 5], ...(taskData ? withBox(isDoneFirst(entry, taskData), stack) : { stack }) } as Content
}

export async function writePdf(report: Report): Promise<Blob> {
  const { title, groups, isGrouped } = report
  pdfMake.addVirtualFileSystem(fonts)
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
  return pdfMake
    .createPdf({
      info: { title },
      pageSize: 'A4',
      pageMargins: [60, 75, 60, 75],
      content: [{ text: printable(title), bold: true, fontSize: 24 }, ...content],
      // A heading never stands alone at the foot of a page.
      pageBreakBefore: ({ headlineLevel }, nodes) =>
        headlineLevel === 1 && nodes.getFollowingNodesOnPage().length === 0,
    })
    .getBlob()
}
