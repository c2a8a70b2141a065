import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { scale } from './pictures'

test('whoever asks for one picture in many sizes keeps nobody else’s waiting', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-pictures-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const draw = async (name: string, side: number) => {
    const path = join(folder, name)
    await sharp({ create: { width: side, height: side, channels: 3, background: 'red' } })
      .png()
      .toFile(path)
    return path
  }
  const [large, small] = [await draw('large', 4000), await draw('small', 60)]
  let done = 0
  const sizes = Array.from({ length: 12 }, (_, index) =>
    scale(large, { width: 100 + index, fit: 'cover' }).then(() => done++),
  )
  await scale(small, { width: 30, fit: 'cover' })
  expect(done).toBeLessThan(6)
  await Promise.all(sizes)
  expect(done).toBe(12)
})
