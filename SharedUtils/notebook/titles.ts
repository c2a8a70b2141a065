/** How titles of pages are compared, wherever a page is looked for, made or renamed: without blanks around, without case. */
export const foldTitle = (title: string | null | undefined): string => (title ?? '').trim().toLowerCase()
/** On one line. Brackets in it would end a reference to the page too early. */
export const toPageTitle = (text: string): string =>
  text
    .replace(/\[\[|\]\]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
export const isSameTitle = (title: string | null | undefined, other: string | null | undefined): boolean =>
  foldTitle(title) === foldTitle(other)
