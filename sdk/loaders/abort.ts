/** Long loads that a later one replaces: whoever starts again under a key ends the load that runs under it. */
export class AbortError extends Error {
  override name = 'AbortError'
  readonly isAbortError = true
}

const running = new Map<string, symbol>()

/** Gives the question to ask after each step. It throws once another load has taken the key; without a key never. */
export function startAbortable(name: string, key: string | null): () => void {
  if (key === null) return () => {}
  const own = Symbol(name)
  const id = `${name}-${key}`
  running.set(id, own)
  return () => {
    if (running.get(id) !== own) throw new AbortError(`${name} was aborted (${key}).`)
  }
}
