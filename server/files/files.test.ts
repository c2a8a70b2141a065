/*
 * Sends real requests to a started server and checks how files are stored, served, scaled and
 * refused. Each test opens a server of its own through openServer, whose person() binds uploads
 * and downloads to one token. Uploads carry that token as a bearer header and downloads carry it
 * as a cookie, so both ways of signing in are in use.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { StoredFile } from '#contract/files'
import type { ErrorRecord } from '#shared/errors/errors'
import { installation } from '../mail/installation'
import { startServer } from '../testing'

/**
 * Fixed, so that a test can send the same upload twice and can find the folder of its bytes by the
 * first two characters.
 */
const uuid = '0b8f5d1e-2c3a-4f60-9b7d-1a2b3c4d5e6f'
/**
 * The shape of 3 to 2 makes scaled heights predictable: a width of 256 gives 170.67, rounded to
 * 171.
 */
const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#0089d1' } })
  .png()
  .toBuffer()

async function openServer() {
  const server = await startServer()
  return {
    ...server,
    /** The requests of one person that are no JSON. */
    person(token = server.signInSample()) {
      const headers = { cookie: `access_token=${token}` }
      return {
        async upload(
          content: BlobPart,
          name: string,
          type: string,
          fields: Record<string, string> = {},
        ): Promise<StoredFile & { error?: ErrorRecord }> {
          // FormData keeps the order of insertion, so the fields stand ahead of the file in the
          // body.
          const body = new FormData()
          for (const [key, value] of Object.entries(fields)) body.set(key, value)
          body.set('file', new File([content], name, { type }))
          // No content type is set here: fetch writes it with the boundary between the parts,
          // which one set by hand would lack.
          const answer = await fetch(`${server.url}/api/v1/files`, {
            method: 'POST',
            headers: { authorization: `Bearer ${token}` },
            body,
          })
          // The status is not looked at. A refusal is read as JSON as well, and tests find its
          // code under error.
          return answer.json()
        },
        get: (path: string, more = {}) =>
          fetch(`${server.url}/api/v1/files/${path}`, { headers: { ...headers, ...more } }),
      }
    },
  }
}

test('a file comes back as it was, whole and in parts, and only to who may see it', async () => {
  const { person, signInSample } = await openServer()
  const mara = person()
  const jonas = person(signInSample('jonas'))
  const guest = person('')
  // The record must keep the parent path, the quotes and the umlaut, while the header below
  // replaces the slash and escapes the rest. Each digit of the content equals its own offset, so
  // ranges can be checked by eye.
  const file = await mara.upload('0123456789', '../Plan "Süd".txt', 'text/plain')
  expect(file).toMatchObject({
    fileName: '../Plan "Süd".txt',
    mimetype: 'text/plain',
    size: 10,
    provider: null,
    userDisplayName: 'Mara Lindqvist',
  })

  const whole = await mara.get(file.shortId)
  expect([await whole.text(), whole.headers.get('content-disposition')]).toEqual([
    '0123456789',
    "inline; filename*=UTF-8''.._Plan%20%22S%C3%BCd%22.txt",
  ])
  // This test asks by shortId, by id and by uuid, and each of the three must lead to the same
  // file.
  expect((await mara.get(`${file.id}?dl=true`)).headers.get('content-disposition')).toMatch(/^attachment/)
  const part = async (range: string) => {
    const answer = await mara.get(file.uuid, { range })
    return [answer.status, answer.headers.get('content-range'), await answer.text()]
  }
  expect(await part('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234'])
  expect(await part('bytes=7-')).toEqual([206, 'bytes 7-9/10', '789'])
  // A range without a start counts from the end: the last 2 of 10 bytes are 8 and 9.
  expect(await part('bytes=-2')).toEqual([206, 'bytes 8-9/10', '89'])
  // Offset 10 is one past the last byte, so the answer tells only the size.
  expect(await part('bytes=10-')).toEqual([416, 'bytes */10', ''])
  // A stranger gets 404 and not 403, which would tell that the file exists.
  for (const other of [jonas, guest]) expect((await other.get(file.shortId)).status).toBe(404)
})

test("an upload that is sent again is stored once, and nobody takes another one's place", async () => {
  const { person, signInSample } = await openServer()
  const mara = person()
  // Both are under way at once, so neither can count on finding the other one finished.
  const [first, second] = await Promise.all([
    mara.upload('one', 'a.txt', 'text/plain', { uuid }),
    mara.upload('one', 'a.txt', 'text/plain', { uuid }),
  ])
  expect(second).toEqual(first)
  expect((await person(signInSample('jonas')).upload('two', 'b.txt', 'text/plain', { uuid })).error?.code).toBe('C14')
  expect(await (await mara.get(uuid)).text()).toBe('one')
  expect((await mara.upload('x', 'c.txt', 'text/plain', { uuid: '../../etc/passwd' })).error?.code).toBe('C21')
})

test('an upload whose answer got lost arrives also where it has taken the last room', async () => {
  const { person, runtime } = await openServer()
  const mara = person()
  const content = '0123456789'
  // The limit is exactly the size of the first file. A repeat that was counted as new would be
  // refused, and the single byte afterwards shows that the limit holds.
  installation(runtime).maxBytesPerPerson = content.length
  const first = await mara.upload(content, 'a.txt', 'text/plain', { uuid })
  expect(await mara.upload(content, 'a.txt', 'text/plain', { uuid })).toEqual(first)
  expect((await mara.upload('1', 'b.txt', 'text/plain')).error?.message).toMatch('too large')
})

test("a person's picture is seen by all, and must be one", async () => {
  const { url, signInSample, person } = await openServer()
  const token = signInSample()
  const send = async (content: BlobPart) => {
    const body = new FormData()
    body.set('file', new File([content], 'me.png', { type: 'image/png' }))
    const answer = await fetch(`${url}/api/v1/users/me/image`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}` },
      body,
    })
    return answer.json()
  }
  // Both attempts declare image/png, so it is the content that decides.
  expect((await send('no picture')).error.code).toBe('FT1')
  const { imageLink, isImagePreferred } = await send(picture)
  expect(isImagePreferred).toBe(true)
  expect((await person('').get(`${imageLink}/convert?w=40&h=40`)).status).toBe(200)
})

test('what belonged to one person alone goes with the account', async () => {
  const { runtime, person, signIn, signInSample } = await openServer()
  const token = signInSample()
  const { shortId } = await person(token).upload(picture, 'sea.png', 'image/png', { uuid })
  await person(token).get(`${shortId}/thumbnail`)
  const left = () => readdirSync(join(runtime.folder, 'files', uuid.slice(0, 2)))
  // The upload is one of the two, and what the thumbnail request made is the other.
  expect(left()).toHaveLength(2)
  await signIn(token)('DELETE users/me', { password: '' })
  // The folder itself has to remain, as readdirSync throws for one that does not exist.
  expect(left()).toEqual([])
})

test('pictures are scaled, and what is none says so', async () => {
  const { person } = await openServer()
  const mara = person()
  const { shortId, metadata } = await mara.upload(picture, 'sea.png', 'image/png')
  expect(metadata).toEqual({ width: 300, height: 200 })
  const sizeOf = async (path: string) => {
    const { width, height, format } = await sharp(await (await mara.get(path)).arrayBuffer()).metadata()
    return [format, width, height]
  }
  // With both sides given the result fills the square. Fitting the picture inside it would give 80
  // by 53.
  expect(await sizeOf(`${shortId}/convert?w=80&h=80`)).toEqual(['webp', 80, 80])
  // Ever other widths, as a window has while it is drawn larger, are no work and no files of their own.
  for (const width of [193, 240, 255.5])
    expect(await sizeOf(`${shortId}/convert?w=${width}`)).toEqual(['webp', 256, 171])
  expect(await sizeOf(`${shortId}/thumbnail`)).toEqual(['webp', 300, 200])

  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>'
  // The first is a PNG cut off after 60 bytes, the second an SVG that claims to be a PNG. Both are
  // stored, and only asking for a scaled version fails.
  for (const content of [picture.subarray(0, 60), drawing]) {
    const broken = await mara.upload(content, 'sea.png', 'image/png')
    expect(broken.metadata).toBeNull()
    expect((await (await mara.get(`${broken.shortId}/convert?w=80`)).json()).error.code).toBe('FP2')
  }
  const text = await mara.upload('a,b', 'table.csv', 'text/csv')
  expect((await (await mara.get(`${text.shortId}/thumbnail`)).json()).error.code).toBe('FT1')
})

test.each([
  ['text/html', 'attachment', true],
  ['image/svg+xml', 'inline', true],
  ['application/xhtml+xml', 'attachment', true],
  ['application/pdf', 'inline', false],
  ['nonsense', 'attachment', true],
])('%s from people runs nothing on our pages', async (type, disposition, isBoxed) => {
  const { person } = await openServer()
  const mara = person()
  const { shortId } = await mara.upload('<script>alert(1)</script>', 'x', type)
  const { headers } = await mara.get(shortId)
  expect(headers.get('content-disposition')).toMatch(disposition)
  expect(headers.get('x-content-type-options')).toBe('nosniff')
  // Where the header is absent the optional call gives undefined, which counts as not boxed. That
  // is how the PDF passes.
  expect(headers.get('content-security-policy')?.startsWith('sandbox;') ?? false).toBe(isBoxed)
})
