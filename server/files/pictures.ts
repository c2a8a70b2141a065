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
/**
 * In pixels. Each size is work, and a file that stays: whoever asks for another one, such as the width of their window, gets
 * the next larger.
 */
const sides = [32, 40, 48, 64, 80, 96, 128, 160, 192, 256, 320, 384, 512, 640, 768, 1024, 1280, 1536, 2048, 3072, 4096]
export const findSide = (asked: number): number | undefined =>
  asked > 0 ? (sides.find(side => side >= asked) ?? sides.at(-1)) : undefined

const maxSeconds = 30
/** Widths and heights can be joined in many ways: beyond so many sizes, a file's begin anew. */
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
  const { width = '', height = '', fit } = size
  const target = join(`${path}.sizes`, `${width}x${height}-${fit}.webp`)
  const begun = inWork.get(target) ?? make(path, target, size).finally(() => inWork.delete(target))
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
