/** What requests and answers look like on their way: JSON or MessagePack, and texts in the address. */
import type { IncomingMessage } from 'node:http'
import { decode, encode } from '@msgpack/msgpack'
import { checked } from '#contract/check'
import { TavrikError } from '#shared/errors/errors'
import type { Descriptions, ParametersOf } from '#shared/utils/validate'

const longestBody = 20 * 1024 * 1024

/** MessagePack writes 100 levels: what is stored deeper than that could never be sent to anybody again. */
const deepestBody = 64
export const isTooDeep = (value: unknown, left = deepestBody): boolean =>
  typeof value === 'object' &&
  value !== null &&
  !ArrayBuffer.isView(value) &&
  (left === 0 || Object.values(value).some(inner => isTooDeep(inner, left - 1)))

export async function readBody(incoming: IncomingMessage): Promise<unknown> {
  const body = parse(await readAll(incoming), incoming) ?? {}
  if (isTooDeep(body)) throw new TavrikError('API_VALIDATION_FAILED', `The body has more than ${deepestBody} levels`)
  return body
}

function parse(body: Buffer, incoming: IncomingMessage): unknown {
  if (body.length === 0) return {}
  try {
    if (incoming.headers['content-type'] === 'application/msgpack') return decode(body)
    const text = body.toString()
    // SQLite would end the text at a zero character.
    return JSON.parse(
      text,
      text.includes('\\u0000')
        ? (_, value) => (typeof value === 'string' ? value.replaceAll('\0', '') : value)
        : undefined,
    )
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', 'The body is neither JSON nor MessagePack')
  }
}

const makeTooLongError = () => new TavrikError('API_VALIDATION_FAILED', `The body has more than ${longestBody} bytes`)

async function readAll(incoming: IncomingMessage): Promise<Buffer> {
  const announced = Number(incoming.headers['content-length'] ?? 0)
  if (announced > longestBody) throw makeTooLongError()
  // Most are short and have come with their head.
  if (announced > 0 && incoming.complete && incoming.readableLength === announced) return incoming.read()
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of incoming) {
    pieces.push(piece)
    length += piece.length
    // Leaving in the middle ends the connection, which serves whoever sends on and on without telling how much.
    if (length > longestBody) throw makeTooLongError()
  }
  return Buffer.concat(pieces)
}

/** Addresses hold texts only: reads each as the type that its description names, and checks them. */
export function readQuery<D extends Descriptions>(address: string, descriptions: D): ParametersOf<D> {
  const given = new URLSearchParams(/\?.*/.exec(address)?.[0])
  const values = Object.entries(descriptions).flatMap(([name, { type = [] }]) => {
    const [texts, types] = [given.getAll(name), [type].flat()]
    const [first] = texts
    if (first === undefined) return []
    const isList = types.includes('array') && !(first === 'null' && types.includes('null'))
    return [[name, isList ? texts.flatMap(text => readMember(name, text) ?? []) : readValue(name, first, types)]]
  })
  return checked(Object.fromEntries(values), descriptions) as ParametersOf<D>
}

/** A list repeats its key for each member, or is one JSON text. */
const readMember = (name: string, text: string): unknown =>
  /^(?:[[{]|-?\d+$|null$)/.test(text) ? readValue(name, text, []) : text

function readValue(name: string, text: string, types: readonly string[]): unknown {
  if (text === 'null' && types.includes('null')) return null
  if (types.includes('string')) return text
  if (types.includes('number')) return text.trim() === '' ? Number.NaN : Number(text)
  try {
    return JSON.parse(text)
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', `${name} can't be read`)
  }
}

export const writeAnswer = (answer: unknown, accept: string | undefined): Uint8Array<ArrayBuffer> | string =>
  accept === 'application/msgpack' ? encode(answer, { ignoreUndefined: true }) : JSON.stringify(answer)

/** An answer that another thread has written already. */
export class Written {
  readonly body: ReturnType<typeof writeAnswer>
  constructor(body: Written['body']) {
    this.body = body
  }
}

/** Nothing is told by an empty answer. */
export function encoded(answer: unknown, accept: string | undefined, headers: Headers): Response {
  if (answer === undefined || answer === null) return new Response(null, { status: 204, headers })
  headers.set('content-type', accept === 'application/msgpack' ? accept : 'application/json')
  return new Response(answer instanceof Written ? answer.body : writeAnswer(answer, accept), { headers })
}
