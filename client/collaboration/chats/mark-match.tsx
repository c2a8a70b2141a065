import type { ComponentChildren } from 'preact'

/** The text with what was searched for in it marked. */
export function markMatch(text: string, query: string | undefined): ComponentChildren {
  const wanted = query?.trim().toLowerCase()
  const start = wanted ? text.toLowerCase().indexOf(wanted) : -1
  if (!wanted || start < 0) return text
  const end = start + wanted.length
  return (
    <>
      {text.slice(0, start)}
      <mark class="tavrik-highlight-match">{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  )
}
