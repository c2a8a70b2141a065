/** A Word file as HTML: its headings, lists, tables and pictures. How it looks is left behind. */
import mammoth from 'mammoth'

export async function readWordFile(file: Blob): Promise<string> {
  const { value } = await mammoth.convertToHtml({ arrayBuffer: await file.arrayBuffer() })
  return value
}
