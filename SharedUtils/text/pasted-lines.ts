/** Which entries a pasted text makes. */

const listMarker = /^\s*[*+-](\s+|$)/

/**
 * Each line is an entry. In a text that begins as a list, lines without a marker belong to the item before them. Empty
 * ones are left out.
 */
export function splitPastedLines(pasted: string): string[] {
  const lines = normalizeLineEnds(pasted).split('\n')
  const isList = listMarker.test(lines[0] ?? '')
  const entries = isList
    ? lines.reduce<string[]>((items, line) => {
        if (listMarker.test(line)) items.push(line.replace(listMarker, ''))
        else items.push(`${items.pop() ?? ''}\n${line}`)
        return items
      }, [])
    : lines
  return entries.map(entry => entry.trim()).filter(Boolean)
}

export const normalizeLineEnds = (text: string): string => text.replaceAll('\r\n', '\n').replaceAll('\r', '\n')
