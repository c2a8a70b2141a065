import sharp from 'sharp'

export async function aPicture(): Promise<File> {
  const picture = sharp({ create: { width: 4, height: 4, channels: 3, background: 'plum' } }).png()
  return new File([new Uint8Array(await picture.toBuffer())], 'plum.png', { type: 'image/png' })
}
