const marker = /^\s*[*+-](?:\s+|$)/

/**
 * The items that a pasted text holds. A list has one for each of its marks, and a line without one goes on with the item
 * above; any other text has one a line.
 */
export function splitPasted(pasted: string): string[] {
  const lines = pasted.split(/\r?\n/).filter(line => line.trim())
  if (!marker.test(pasted)) return lines.map(line => line.trim())
  const items: string[] = []
  for (const line of lines) {
    if (marker.test(line) || !items.length) items.push(line.replace(marker, '').trim())
    else items.push(`${items.pop()}\n${line.trim()}`)
  }
  return items.filter(Boolean)
}
