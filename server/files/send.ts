/** Sends files from the disk. What people bring along never runs as a part of this site. */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { TavrikError } from '#shared/errors/errors'
import { toNameInFolder } from './records'

export interface FileResponse {
  path: string
  mimetype: string | null
  fileName: string
  isDownload?: boolean
}

/** What a browser shows without running anything. PDF viewers don't start in a sandbox, and need none. */
const harmless =
  /^(image\/(jpeg|png|gif|webp|avif|bmp|tiff)|audio\/[\w.+-]+|video\/[\w.+-]+|application\/pdf|text\/plain)$/
/** May hold scripts, but is shown as a picture: then, and in a sandbox, they don't run. */
const drawing = 'image/svg+xml'
const sandbox = "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:"

export async function sendFile(
  request: Request,
  { path, mimetype, fileName, isDownload }: FileResponse,
): Promise<Response> {
  const { size } = await stat(path).catch(() => {
    throw new TavrikError('NOT_FOUND')
  })
  const type = mimetype ?? 'application/octet-stream'
  const isShown = !isDownload && (harmless.test(type) || type === drawing)
  const headers = new Headers({
    'content-type': type === 'text/plain' ? 'text/plain; charset=utf-8' : type,
    'content-disposition': `${isShown ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeURIComponent(toNameInFolder(fileName)).replace(/['()*]/g, escape)}`,
    'x-content-type-options': 'nosniff',
    'accept-ranges': 'bytes',
    // The bytes of a file never change. Whoever signs in as somebody else has another cookie, and asks anew.
    'cache-control': 'private, max-age=31536000, immutable',
    vary: 'cookie, authorization',
  })
  if (!harmless.test(type)) headers.set('content-security-policy', sandbox)

  const range = rangeOf(request.headers.get('range'), size)
  if (range === 'outside') return new Response(null, { status: 416, headers: { 'content-range': `bytes */${size}` } })
  const { start, end } = range ?? { start: 0, end: size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (range) headers.set('content-range', `bytes ${start}-${end}/${size}`)
  const isEmpty = request.method === 'HEAD' || size === 0
  const body = isEmpty ? null : Readable.toWeb(createReadStream(path, { start, end }))
  return new Response(body, { status: range ? 206 : 200, headers })
}

/** One range, as players ask for it. Whoever asks for several gets the whole file, which is allowed. */
function rangeOf(header: string | null, size: number): { start: number; end: number } | 'outside' | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (from === undefined || to === undefined || from + to === '') return undefined
  const start = from === '' ? Math.max(0, size - Number(to)) : Number(from)
  const end = from === '' || to === '' ? size - 1 : Math.min(Number(to), size - 1)
  return start > end || start >= size ? 'outside' : { start, end }
}
