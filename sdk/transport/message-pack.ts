import { decode, encode } from '@msgpack/msgpack'

export const pack = (body: unknown): BodyInit => encode(body, { ignoreUndefined: true })
export const unpack = (bytes: ArrayBuffer): unknown => decode(bytes)
