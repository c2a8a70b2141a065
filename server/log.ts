/** An error that somebody causes again and again must not fill the disk. */
const saidAgainAfter = 60_000
const maxKnown = 200
const known = new Map<string, { saidAt: number; unsaid: number }>()

/**
 * What went wrong inside. Only the error itself: requests and records hold what is nobody's business. The same is said
 * once a minute.
 */
export const log = (where: string, error: unknown): void =>
  logText(`${where}: ${error instanceof Error ? error.stack : typeof error}`)

let write = (text: string): void => console.error(text)
/**
 * From now on only `log` is heard. Code that pages run as well tells their developers what it was given: here anybody
 * can send that, line breaks and all, as often as they like.
 */
export function silenceOthers(): void {
  const { error } = console
  write = text => error.call(console, text)
  console.warn = () => {}
  console.error = () => {}
}

/** A sentence for whoever runs this server. */
export function logText(what: string): void {
  const now = performance.now()
  const said = known.get(what)
  if (said && now - said.saidAt < saidAgainAfter) {
    said.unsaid++
    return
  }
  if (known.size >= maxKnown) known.clear()
  known.set(what, { saidAt: now, unsaid: 0 })
  write(said?.unsaid ? `${what}\n    (${said.unsaid} times more since the last time)` : what)
}

/** Something that whoever starts the server can set right: the message alone is enough. */
export class SetupError extends Error {}
