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
