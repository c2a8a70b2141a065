/** The store by itself, on whole lists: each file in `store/` measures a part of it. */
import type { Figure } from './measure'

const files = import.meta.glob<() => Promise<Figure[]>>('./store/*.ts', { import: 'default' })

export default async function store(): Promise<Figure[]> {
  const figures: Figure[] = []
  // One after the other: each needs the machine for itself.
  for (const load of Object.values(files)) {
    const measure = await load()
    figures.push(...(await measure()))
  }
  return figures
}
