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

const copyOf = async (file: File) =>
  new File([await file.arrayBuffer()], file.name, { type: file.type, lastModified: file.lastModified })

export const holdsFile = (value: unknown): boolean =>
  value instanceof File || (typeof value === 'object' && value !== null && Object.values(value).some(holdsFile))
