/** What was written instead of which part of a text: all between its first and its last letter that changed. */
function changeOf(began: string, written: string) {
  const shorter = Math.min(began.length, written.length)
  let start = 0
  while (start < shorter && began[start] === written[start]) start++
  let end = 0
  while (end < shorter - start && began.at(-1 - end) === written.at(-1 - end)) end++
  return { start, end: began.length - end, words: written.slice(start, written.length - end) }
}

/** What two people have made of one text at the same time. Nothing where they changed the same words. */
export function joinTexts(began: string, theirs: string, ours: string): string | undefined {
  const [first, second] = [changeOf(began, theirs), changeOf(began, ours)].sort(
    (a, b) => a.start - b.start || a.end - b.end,
  ) as [ReturnType<typeof changeOf>, ReturnType<typeof changeOf>]
  if (first.end > second.start) return undefined
  return [
    began.slice(0, first.start),
    first.words,
    began.slice(first.end, second.start),
    second.words,
    began.slice(second.end),
  ].join('')
}

/** Wider where it begins or ends inside a word or an HTML tag. */
function toWholeWords(text: string, start: number, end: number): [start: number, end: number] {
  let [from, to] = [start, end]
  while (from > 0 && !/[\s>]/.test(text[from - 1] as string)) from--
  while (to < text.length && !/[\s<]/.test(text[to] as string)) to++
  const opened = text.lastIndexOf('<', from - 1)
  if (from > 0 && opened > text.lastIndexOf('>', from - 1)) from = opened
  const closed = text.indexOf('>', to)
  const next = text.indexOf('<', to)
  if (closed >= 0 && (next < 0 || closed < next)) to = closed + 1
  return [from, to]
}

/** Where nobody can be asked: of words that both have changed, theirs stand before ours. Nothing written is lost. */
export function keepBothTexts(began: string, theirs: string, ours: string): string {
  if (theirs === began || theirs === ours) return ours
  if (ours === began) return theirs
  const [their, our] = [changeOf(began, theirs), changeOf(began, ours)]
  const isInsertedTogether = their.start === their.end && our.start === our.end && their.start === our.start
  // Two words that were written into an empty text must not become one.
  if (isInsertedTogether && /[\p{L}\p{N}]$/u.test(their.words) && /^[\p{L}\p{N}]/u.test(our.words))
    return `${began.slice(0, their.start)}${their.words} ${our.words}${began.slice(their.end)}`
  const joined = joinTexts(began, theirs, ours)
  if (joined !== undefined) return joined
  if (!our.words.trim()) return theirs
  if (!their.words.trim()) return ours
  const [start, end] = toWholeWords(began, Math.min(their.start, our.start), Math.max(their.end, our.end))
  const partOf = (text: string) => text.slice(start, text.length - (began.length - end))
  return `${began.slice(0, start)}${partOf(theirs)} ${partOf(ours)}${began.slice(end)}`
}
