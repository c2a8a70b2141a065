/** Larger ones would fill the memory. */
const maxCopyBytes = 100 * 1024 * 1024

/**
 * Puts copies in place of the files in a payload. A picked file can be changed or deleted while its upload waits, and
 * would then be lost. What holds no file comes back as it is.
 */
export async function copyFiles<T>(value: T): Promise<T> {
  if (value instanceof File) return (value.size > maxCopyBytes ? value : await copyOf(value)) as T
  if (typeof value !== 'object' || value === null || !holdsFile(value)) return value
  if (Array.isArray(value)) return (await Promise.all(value.map(copyFiles))) as T
  return Object.fromEntries(
    await Promise.all(Object.entries(value).map(async ([key, inner]) => [key, await copyFiles(inner)])),
  ) as T
}

async function copyOf(file: File): Promise<File> {
  const content = await file.arrayBuffer()
  const copy = new File([content], file.name, { type: file.type, lastModified: file.lastModified })
  if (file.size <= maxBytesAtHand) contents.set(copy, new Uint8Array(content))
  return copy
}

/** No browser reads a file in the moment in which its page goes. */
const contents = new WeakMap<File, Uint8Array>()
const maxBytesAtHand = 1024 * 1024
/** Of a small copy. */
export const bytesOf = (file: File): Uint8Array | undefined => contents.get(file)

export const holdsFile = (value: unknown): boolean =>
  value instanceof File || (typeof value === 'object' && value !== null && Object.values(value).some(holdsFile))
