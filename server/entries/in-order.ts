/** Each behind those on which it rests; together those that rest on each other. That is Tarjan's algorithm, unrolled. */
export function* inOrder<T>(
  items: Iterable<T>,
  groundsOf: (item: T) => Iterator<T>,
): Generator<{ members: T[]; isCircular: boolean }> {
  const numbers = new Map<T, number>()
  // Items entered whose group has not been yielded yet, in order of entry. isOpen mirrors it for
  // quick lookups.
  const open: T[] = []
  const isOpen = new Set<T>()
  const enter = (item: T) => {
    numbers.set(item, numbers.size)
    isOpen.add(item)
    const number = numbers.size - 1
    return { item, number, lowest: number, place: open.push(item) - 1, grounds: groundsOf(item), isCircular: false }
  }
  for (const first of items) {
    const path = numbers.has(first) ? [] : [enter(first)]
    for (let last = path.at(-1); last; last = path.at(-1)) {
      const { value: ground, done } = last.grounds.next()
      if (!done) {
        // An item that rests on itself is circular even when alone in its group.
        if (ground === last.item) last.isCircular = true
        if (!numbers.has(ground)) path.push(enter(ground))
        else if (isOpen.has(ground)) last.lowest = Math.min(last.lowest, numbers.get(ground) as number)
        continue
      }
      path.pop()
      const above = path.at(-1)
      if (above) above.lowest = Math.min(above.lowest, last.lowest)
      // It belongs with an item entered earlier and stays open until that one is done. If a rests
      // on b and b on a, b has number 1 but lowest 0 and waits; a, with 0 and 0, then takes both.
      if (last.lowest < last.number) continue
      const members = open.splice(last.place)
      for (const member of members) isOpen.delete(member)
      yield { members, isCircular: last.isCircular || members.length > 1 }
    }
  }
}
