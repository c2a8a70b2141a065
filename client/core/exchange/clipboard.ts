/** `ClipboardService`: from which program something was pasted, where that changes what it means. */
import { countCopiedCells, writeCellsPlainly } from '#shared/text/pasted-lines'

interface Pasted {
  clipboardData: Pick<DataTransfer, 'getData'>
}

const htmlHolds = ({ clipboardData }: Pasted, mark: string): boolean =>
  clipboardData.getData('text/html').includes(mark)

function parse(html: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const element of body.querySelectorAll('style, script')) element.remove()
  return body
}

export const ClipboardService = {
  /** The cells of a spreadsheet, or of a table that was copied with nothing beside it. */
  findSheet({ clipboardData }: Pasted): HTMLTableElement | undefined {
    const html = clipboardData.getData('text/html')
    if (!/<table\b/i.test(html)) return undefined
    const body = parse(html)
    const [table, ...others] = body.querySelectorAll('table')
    return others.length === 0 && table?.textContent?.trim() === body.textContent?.trim() ? table : undefined
  },
  /** For fields that take words: without the quotes that stand around cells for other spreadsheets. */
  readText({ clipboardData }: Pasted): string {
    const text = clipboardData.getData('text/plain')
    const areCells = countCopiedCells(clipboardData) > 1 || ClipboardService.findSheet({ clipboardData }) !== undefined
    return areCells ? writeCellsPlainly(text) : text
  },
  /**
   * Spreadsheets and word processors put a picture of what was copied beside its words, which nobody means. A picture that was
   * copied itself comes alone, or with HTML that holds nothing else.
   */
  areFilesBesideText({ clipboardData }: Pasted): boolean {
    const html = clipboardData.getData('text/html')
    if (!html.trim()) return false
    const body = parse(html)
    return !body.querySelector('img') || Boolean(body.textContent?.trim())
  },
  wasPastedFromMSOfficeDesktopApp: (pasted: Pasted & { appName?: 'word' | 'excel' }): boolean =>
    htmlHolds(
      pasted,
      pasted.appName
        ? `xmlns:x="urn:schemas-microsoft-com:office:${pasted.appName}`
        : 'xmlns:o="urn:schemas-microsoft-com:office:office"',
    ),
  wasPastedFromMSWord: (pasted: Pasted): boolean => htmlHolds(pasted, '<meta name=ProgId content=Word.Document>'),
  wasPastedFromMSExcel: (pasted: Pasted): boolean => htmlHolds(pasted, '<meta name=ProgId content=Excel.Sheet>'),
  /** With `mode`, only from a file in that language. */
  wasPastedFromVSCode({ clipboardData, mode }: Pasted & { mode?: string }): boolean {
    const data = clipboardData.getData('vscode-editor-data')
    try {
      return data !== '' && (mode === undefined || JSON.parse(data)?.mode === mode)
    } catch {
      return false
    }
  },
}
