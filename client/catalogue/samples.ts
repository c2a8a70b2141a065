/**
 * Finds what the catalogue shows. A file `<piece>.sample.tsx` beside a piece exports its `title` and its `states`:
 * by name, a drawing each. Whoever adds a piece adds such a file.
 * Stands in a .ts file on purpose: in .tsx files Vite's search for packages takes `import.meta.glob` for React's.
 */
import type { Draw } from '#client/core'

export interface Sample {
  title: string
  states: Record<string, Draw>
}

const files = import.meta.glob<Sample>('/client/**/*.sample.tsx')

export async function loadSamples(): Promise<Sample[]> {
  const samples = await Promise.all(Object.values(files).map(open => open()))
  return samples.sort((a, b) => a.title.localeCompare(b.title))
}

/** Those with every word of the query in their title or states, at least as the beginning of one. */
export function samplesMatching(samples: readonly Sample[], query: string): Sample[] {
  const words = query.toLowerCase().split(/\s+/)
  return samples.filter(({ title, states }) => {
    const text = ` ${[title, ...Object.keys(states)].join(' ').toLowerCase()}`
    return words.every(word => text.includes(` ${word}`))
  })
}
