/** Which of the things that can be referred to fit what was typed. */
export interface Named<T> {
  item: T
  name: string
}

/** So many pages, blocks or tasks are offered. */
const most = 10

/** Those that begin with the query come first, short ones before long ones. All others keep their order. */
export function findFitting<T>(named: Iterable<Named<T>>, query: string): Named<T>[] {
  const wanted = query.toLowerCase()
  const first: Named<T>[] = []
  const others: Named<T>[] = []
  for (const each of named) {
    const name = each.name.toLowerCase()
    if (!name.includes(wanted)) continue
    if (name.startsWith(wanted)) first.push(each)
    else if (others.length < most) others.push(each)
  }
  return [...first.sort((one, other) => one.name.length - other.name.length), ...others].slice(0, most)
}
