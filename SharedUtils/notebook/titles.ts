/** How titles of pages are compared, wherever a page is looked for, made or renamed: without blanks around, without case. */
export const foldTitle = (title: string | null | undefined): string => (title ?? '').trim().toLowerCase()
export const isSameTitle = (title: string | null | undefined, other: string | null | undefined): boolean =>
  foldTitle(title) === foldTitle(other)
