/** Parts of a text that two people have changed, so that a change is compared only with what was written at its place. */

/** Editors write the words of points and cells as paragraphs. What comes from elsewhere often does not. */
const bareWords =
  /(<(?:li|td|th)(?: [^<>]*)?>)((?:[^<]|<(?!\/?(?:p|h[1-6]|[uo]l|li|t[dhr]|table|pre|div|blockquote)[ >]))+)/g

/** Lines of plain text, blocks of HTML. The tags around these are lines too. */
const linesOf = (text: string) =>
  text.includes('<')
    ? text
        .replace(bareWords, '$1<p>$2</p>')
        .split(/(?<=\n|<br>|<\/(?:p|h[1-6]|pre|li|td|th|div|blockquote)>)|(?=<(?:p|h[1-6]|pre|li|td|th)[ >])/)
    : text.split(/(?<=\n)/)

/** What was written instead of which lines. */
interface Hunk {
  start: number
  end: number
  lines: readonly string[]
}

/** Where each line stands that occurs once. */
function findSingle(lines: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const line of lines) counts.set(line, (counts.get(line) ?? 0) + 1)
  return new Map(lines.flatMap((line, index) => (counts.get(line) === 1 ? [[line, index]] : [])))
}

type Pair = readonly [began: number, written: number]

/** As many as possible whose places ascend in both. */
function keepAscending(pairs: readonly Pair[]): Pair[] {
  interface Row {
    pair: Pair
    before: Row | undefined
  }
  /** For each length the row that ends earliest. */
  const rows: Row[] = []
  for (const pair of pairs) {
    let low = 0
    let high = rows.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((rows[middle] as Row).pair[1] < pair[1]) low = middle + 1
      else high = middle
    }
    rows[low] = { pair, before: rows[low - 1] }
  }
  const kept: Pair[] = []
  for (let row = rows.at(-1); row; row = row.before) kept.push(row.pair)
  return kept.reverse()
}

const withoutTags = (line: string) =>
  line.startsWith('<') ? line.slice(line.indexOf('>') + 1, line.lastIndexOf('</')) : line

/** Whether somebody went on with a line, not wrote another one. */
function isSameLine(began: string, written: string): boolean {
  if (began === written) return true
  const [one, other] = [withoutTags(began), withoutTags(written)]
  const shorter = Math.min(one.length, other.length)
  let ahead = 0
  while (ahead < shorter && one[ahead] === other[ahead]) ahead++
  let behind = 0
  while (behind < shorter - ahead && one.at(-1 - behind) === other.at(-1 - behind)) behind++
  return (ahead + behind) * 2 > shorter
}

function findHunks(began: readonly string[], written: readonly string[]): Hunk[] {
  const places = findSingle(written)
  const common = [...findSingle(began)].flatMap(([line, place]): Pair[] => {
    const other = places.get(line)
    return other === undefined ? [] : [[place, other]]
  })
  const hunks: Hunk[] = []
  const add = (start: number, end: number, lines: readonly string[]) => {
    if (began.slice(start, end).join('') !== lines.join('')) hunks.push({ start, end, lines })
  }
  let start = 0
  let from = 0
  for (const [nextStart, nextFrom] of [...keepAscending(common), [began.length, written.length] as const]) {
    const isSame = (line: number, other: number) => isSameLine(began[line] as string, written[other] as string)
    for (; start < nextStart && from < nextFrom && isSame(start, from); start++)
      add(start, start + 1, written.slice(from, ++from))
    let end = nextStart
    let to = nextFrom
    for (; start < end && from < to && isSame(end - 1, to - 1); end--) to--
    add(start, end, written.slice(from, to))
    for (; end < nextStart; end++) add(end, end + 1, written.slice(to, ++to))
    start = nextStart + 1
    from = nextFrom + 1
  }
  return hunks
}

/** Joined again they say what the texts say. Only one where everything belongs together. */
export function partTexts(
  began: string,
  theirs: string,
  ours: string,
): [began: string, theirs: string, ours: string][] {
  const lines = linesOf(began)
  const sides = [theirs, ours].map(text => findHunks(lines, linesOf(text)))
  const parts: [string, string, string][] = []
  let done = 0
  const addUnchanged = (end: number) => {
    const same = lines.slice(done, end).join('')
    if (same) parts.push([same, same, same])
  }
  for (;;) {
    const [first] = sides.flatMap(hunks => hunks.slice(0, 1)).sort((a, b) => a.start - b.start || a.end - b.end)
    if (!first) break
    const { start } = first
    let { end } = first
    addUnchanged(start)
    const written = ['', '']
    const reached = [start, start]
    const isNext = (hunk: Hunk | undefined): hunk is Hunk =>
      hunk !== undefined && (hunk.start < end || (hunk.start === start && hunk.end === end))
    while (sides.some(([hunk]) => isNext(hunk)))
      for (const [side, hunks] of sides.entries())
        for (let [hunk] = hunks; isNext(hunk); [hunk] = hunks) {
          written[side] += lines.slice(reached[side], hunk.start).join('') + hunk.lines.join('')
          reached[side] = hunk.end
          end = Math.max(end, hunk.end)
          hunks.shift()
        }
    const [their = '', our = ''] = written.map((text, side) => text + lines.slice(reached[side], end).join(''))
    parts.push([lines.slice(start, end).join(''), their, our])
    done = end
  }
  addUnchanged(lines.length)
  return parts
}
