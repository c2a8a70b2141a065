import { expect, test } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import { partsOf, textOf } from './multipart'

async function* inPieces(bytes: Uint8Array, nextLength: () => number) {
  for (let at = 0; at < bytes.length; ) {
    const length = nextLength()
    yield bytes.subarray(at, at + length)
    at += length
  }
}

test('a form is read alike however it arrives, and whatever a file holds', async () => {
  const random = makeRandom(7)
  const content = '\r\n--\r\n------WebKitFormBoundary\r\n\r\n'.repeat(20)
  const form = new FormData()
  form.set('uuid', 'ä 1')
  form.set('file', new File([content], 'Plan "Süd".txt', { type: 'text/plain' }))
  form.set('empty', new File([], 'nothing'))
  const sent = new Response(form)
  const contentType = sent.headers.get('content-type') as string
  const bytes = new Uint8Array(await sent.arrayBuffer())

  for (const most of [1, 2, 3, 50, bytes.length]) {
    const parts = []
    for await (const { name, fileName, mimetype, body } of partsOf(
      inPieces(bytes, () => 1 + random.below(most)),
      contentType,
    )) {
      parts.push({ name, fileName, mimetype, text: await textOf(body) })
    }
    expect(parts).toEqual([
      { name: 'uuid', text: 'ä 1' },
      { name: 'file', fileName: 'Plan "Süd".txt', mimetype: 'text/plain', text: content },
      { name: 'empty', fileName: 'nothing', mimetype: 'application/octet-stream', text: '' },
    ])
  }

  // In the middle of the file, while that is read.
  for (const isConnectionGone of [false, true]) {
    let begin = () => {}
    const isRead = new Promise<void>(resolve => (begin = resolve))
    async function* brokenOff() {
      yield* inPieces(bytes.subarray(0, 500), () => 100)
      await isRead
      if (isConnectionGone) throw new Error('aborted')
    }
    await expect(async () => {
      for await (const { fileName, body } of partsOf(brokenOff(), contentType)) {
        if (fileName) begin()
        await textOf(body)
      }
    }).rejects.toThrow(/ early/)
  }
})
