/** An outline on paper. The font has no boxes: those are drawn. */
import type { Content, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { SimpleExport } from '#contract/list-exchange'
import { drawBox, printable, staysTogether } from '../text/paper'

const muted = '#5f6672'
const indent = 16

const withBox = (checked: boolean, text: Content, top: number): Content => ({
  columns: [{ width: indent, stack: [{ canvas: drawBox(checked, top) }] }, text],
})

function drawEntry({ title, checked, fields, checklists }: SimpleExport['entries'][number]): Content {
  const items = checklists.flatMap(({ items }) => items)
  const heading = { text: printable(title), bold: true, fontSize: 11 }
  const row = (name: string, stack: Content[]): Content => ({
    columns: [{ width: 90, text: printable(name), color: muted }, { stack }],
    columnGap: 0,
    margin: [checked === undefined ? 0 : indent, 2, 0, 0],
  })
  return {
    margin: [0, 10, 0, 0],
    unbreakable: staysTogether([title, ...fields.map(({ text }) => text), ...items.map(({ text }) => text)]),
    stack: [
      checked === undefined ? heading : withBox(checked, heading, 2),
      ...fields.map(({ name, text }) => row(name, [printable(text)])),
      ...checklists.map(({ name, items }) =>
        row(
          name,
          items.map(item => withBox(item.checked, printable(item.text), 1)),
        ),
      ),
    ],
  }
}

export const describeOutline = ({ name, entries }: SimpleExport): TDocumentDefinitions => ({
  info: { title: name },
  pageSize: 'A4',
  pageMargins: 50,
  defaultStyle: { fontSize: 9.5, lineHeight: 1.15 },
  content: [{ text: printable(name), bold: true, fontSize: 18 }, ...entries.map(drawEntry)],
  footer: (page, pages) => ({
    text: `${page} / ${pages}`,
    alignment: 'center',
    color: muted,
    fontSize: 8,
    margin: [0, 15, 0, 0],
  }),
})
