/**
 * The readable part of a link: "  My List 2024 " becomes "my-list-2024". A name in a script without small letters gives
 * the empty text.
 */
export function normalizeStringForLink(text: string | null | undefined): string {
  const kept = (text ?? '').toLowerCase().replace(/[^\s\d\p{Ll}]|[\u{10000}-\u{10ffff}]/gu, '')
  return kept.trim().replace(/\s+/g, '-').slice(0, 128)
}
