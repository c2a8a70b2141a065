import { textEllipsis } from '../formats/entries'

/** At most so many characters, the sign that something is missing among them. */
export function shorten(text: string | null | undefined, length = 100): string {
  if (!text || text.length <= length) return text ?? ''
  // Never half of a character that takes two places.
  return `${text.slice(0, length - textEllipsis.length).replace(/[\ud800-\udbff]$/, '')}${textEllipsis}`
}
