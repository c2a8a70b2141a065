import { escapeRegExp } from 'es-toolkit'
import type { ComponentChildren } from 'preact'

/** The text with these words marked, whatever their case. */
export function markText(text: string, words: readonly string[]): ComponentChildren {
  const wanted = words.filter(Boolean).map(escapeRegExp)
  if (!wanted.length) return text
  return text
    .split(new RegExp(`(${wanted.join('|')})`, 'gi'))
    .map((part, index) => (index % 2 ? <mark key={index}>{part}</mark> : part))
}
