/** Which of the things that can be referred to fit what was typed. */
export interface NamedItem<T> {
  item: T
  name: string
}

/** So many pages, blocks or tasks are offered. */
const maxSuggestions = 10

/** Those that begin with the query come first, short ones before long ones. All others keep their order. */
export function findFitting<T>(named: Iterable<NamedItem<T>>, query: string): NamedItem<T>[] {
  const wanted = query.toLowerCase()
  const first: NamedItem<T>[] = []
  const others: NamedItem<T>[] = []
  for (const each of named) {
    const name = each.name.toLowerCase()
    if (!name.includes(wanted)) continue
    if (name.startsWith(wanted)) first.push(each)
    else if (others.length < maxSuggestions) others.push(each)
  }
  return [...first.sort((one, other) => one.name.length - other.name.length), ...others].slice(0, maxSuggestions)
}
