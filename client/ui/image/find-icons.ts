/** Finds icons by their names and by the words that describe them, among those that the page can draw. */

export interface FoundIcon {
  id: string
  name: string
  classNames: string
}

/** By name, the words that describe each. */
export type IconWords = Readonly<Record<string, string>>

export const loadIconWords = async (): Promise<IconWords> => (await import('virtual:icon-words')).default

/**
 * Every word of the query must begin a word of the icon. Those that bear it in their name come first, the plainest
 * before the others.
 */
export function findIcons(all: IconWords, query: string): FoundIcon[] {
  const words = query
    .toLowerCase()
    .split(/[\s-]+/)
    .filter(Boolean)
  const beginsAll = (own: string) => words.every(word => ` ${own}`.includes(` ${word}`))
  const icons = Object.entries(all).map(([id, described]) => ({ id, name: id.replaceAll('-', ' '), described }))
  const byName = words.length
    ? icons.filter(({ name }) => beginsAll(name)).sort((a, b) => a.name.length - b.name.length)
    : icons
  const byWords = icons.filter(({ name, described }) => !beginsAll(name) && beginsAll(`${name} ${described}`))
  return [...byName, ...byWords].map(({ id, name }) => ({ id, name, classNames: `ti ti-${id}` }))
}
