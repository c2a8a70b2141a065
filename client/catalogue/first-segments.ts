/** The addresses that lead into the app, by their first part: apps that open links need to know them. */
const neverOpened = ['', 'authorize', 'browser-not-supported', 'msteams']

interface AddressedState {
  name: string
  /** With those of the states around it; null or nothing without an address. */
  path: string | null | undefined
}

export function firstSegmentsOf(states: readonly AddressedState[]): string[] {
  const segments = states.flatMap(({ path }) => {
    const segment = /^\/([^/?:{]*)/.exec(path ?? '')?.[1]
    return segment === undefined ? [] : segment
  })
  const wanted = [...new Set(segments)].filter(segment => !neverOpened.includes(segment))
  return wanted.sort(
    (one, other) => one.length - other.length || one.toLowerCase().localeCompare(other.toLowerCase(), 'en'),
  )
}
