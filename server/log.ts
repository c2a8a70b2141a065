/** An error that somebody causes again and again must not fill the disk. */
const saidAgainAfter = 60_000
const maxKnown = 200
const maxMessagesOfPlace = 5
const known = new Map<string, { saidAt: number; texts: Set<string>; unsaid: number }>()

/** In characters. A library may quote in its message what it was sent: it stays one line, and a short one. */
const maxMessageLength = 300
const writeMessage = ({ name, message }: Error) => {
  const line = `${name}: ${message.slice(0, maxMessageLength)}`.replace(/\p{C}+/gu, ' ')
  return message.length > maxMessageLength ? `${line}…` : line
}
/** Behind the message, which may hold lines that look like these. */
function findPlace({ message, stack = '' }: Error): string {
  const start = stack.indexOf(message)
  const end = stack.indexOf('\n', start + message.length)
  return start < 0 || end < 0 ? '' : stack.slice(end)
}

/**
 * What went wrong inside. Only the error itself: requests and records hold what is nobody's business. The same is said
 * once a minute, and of one place no more than a few different messages.
 */
export function log(where: string, error: unknown): void {
  const what = error instanceof Error ? writeMessage(error) : typeof error
  const place = error instanceof Error ? findPlace(error) : ''
  logText(`${where}: ${what}${place}`, `${where}${place}`)
}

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

/** A sentence for whoever runs this server. `about` is what it has in common with others of its kind. */
export function logText(what: string, about = what): void {
  const now = performance.now()
  const said = known.get(about)
  const isSame = said && now - said.saidAt < saidAgainAfter
  if (isSame && (said.texts.has(what) || said.texts.size >= maxMessagesOfPlace)) {
    said.unsaid++
    return
  }
  if (isSame) {
    said.texts.add(what)
    write(what)
    return
  }
  if (known.size >= maxKnown) known.clear()
  known.set(about, { saidAt: now, texts: new Set([what]), unsaid: 0 })
  write(said?.unsaid ? `${what}\n    (${said.unsaid} times more since the last time)` : what)
}

/** Something that whoever starts the server can set right: the message alone is enough. */
export class SetupError extends Error {}
