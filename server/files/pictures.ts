/** Scales pictures, once for each size: what was made lies beside the file. */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Semaphore } from 'es-toolkit'
import sharp from 'sharp'
import { TavrikError } from '#shared/errors/errors'

/** What people send may be a picture of a million by a million points: nothing larger is opened. */
const maxPixels = 100_000_000
const maxSidePx = 4096
const maxSeconds = 30
/** Whoever asks for ever other sizes shall not fill the disk: beyond this many, a file's begin anew. */
const maxSizes = 30

export interface PictureSize {
  width?: number
  height?: number
  /** Whether the picture fills both sides, and loses what stands over, or lies within them. */
  fit: 'cover' | 'inside'
}

/**
 * What people send is read as one of these, whatever it calls itself: a drawing can take minutes, and name other files.
 * Our own drawings are read from memory.
 */
const formats = ['Jpeg', 'Png', 'Webp', 'Nsgif', 'Tiff', 'Heif', 'SvgBuffer']
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({ operation: formats.map(format => `VipsForeignLoad${format}`) })

const readable = /^image\/(jpeg|png|webp|gif|tiff|avif)$/
export const isScalable = (mimetype: string | null) => readable.test(mimetype ?? '')

const open = (path: string) => sharp(path, { limitInputPixels: maxPixels, failOn: 'error' }).autoOrient()

/** Width and height as people see the picture, or null for what is none. */
export async function measure(
  path: string,
  mimetype: string | null,
): Promise<{ width: number; height: number } | null> {
  if (!isScalable(mimetype)) return null
  try {
    const { autoOrient } = await sharp(path, { limitInputPixels: maxPixels }).metadata()
    return autoOrient
  } catch {
    return null
  }
}

/** An open picture can take hundreds of megabytes. */
const conversions = new Semaphore(2)
const inWork = new Map<string, Promise<string>>()
/** By picture: its sizes are made one after the other. So whoever asks for many of one keeps nobody else's waiting. */
const lastOf = new Map<string, Promise<unknown>>()
function afterOthersOf<T>(path: string, work: () => Promise<T>): Promise<T> {
  const made = (lastOf.get(path) ?? Promise.resolve()).then(work)
  const last = made
    .catch(() => {})
    .finally(() => {
      if (lastOf.get(path) === last) lastOf.delete(path)
    })
  lastOf.set(path, last)
  return made
}

/** The path of the scaled picture, a WebP. Never larger than the original. */
export function scale(path: string, size: PictureSize): Promise<string> {
  const [width, height] = [size.width, size.height].map(
    side => side && Math.min(maxSidePx, Math.max(1, Math.round(side))),
  )
  const name = `${width ?? ''}x${height ?? ''}-${size.fit}.webp`
  const target = join(`${path}.sizes`, name)
  const begun =
    inWork.get(target) ?? make(path, target, { width, height, fit: size.fit }).finally(() => inWork.delete(target))
  inWork.set(target, begun)
  return begun
}

async function make(path: string, target: string, { width, height, fit }: PictureSize): Promise<string> {
  if (existsSync(target)) return target
  const folder = dirname(target)
  await mkdir(folder, { recursive: true })
  if ((await readdir(folder)).length >= maxSizes) await rm(folder, { recursive: true }).then(() => mkdir(folder))
  const unfinished = join(folder, randomUUID())
  try {
    await afterOthersOf(path, async () => {
      await conversions.acquire()
      await open(path)
        .resize({ width, height, fit, withoutEnlargement: true })
        .webp()
        .timeout({ seconds: maxSeconds })
        .toFile(unfinished)
        .finally(() => conversions.release())
    })
  } catch (error) {
    throw new TavrikError('FILEPROCESSING_RESIZE_ERROR', error instanceof Error ? error.message : undefined)
  }
  await rename(unfinished, target)
  return target
}
