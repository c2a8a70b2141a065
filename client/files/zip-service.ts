/** `TavrikZipService`: packs and unpacks archives. The library comes at its first use. */
import type { AsyncZippable, UnzipFileInfo } from 'fflate'
import { TavrikError } from '#shared/errors/errors'
import { fileExtensionToMimetype } from './kinds'

/** Files by name, and folders that hold more of them. */
export interface PackingTree {
  [name: string]: Uint8Array | PackingTree
}
interface ArchiveEntry {
  name: string
  /** Unpacked, in bytes: 0 for a folder. */
  size: number
}
interface Unzipping {
  file: Blob
  /** Names the entries to take. */
  filter(entry: ArchiveEntry): boolean
}

/** An archive of a few kilobytes can hold many gigabytes: more than this is not unpacked into the page. */
const maxUnpackedBytes = 512 * 1024 * 1024

const isOfSystem = (name: string): boolean => name.startsWith('__MACOSX') || name.includes('.DS_Store')
const asZip = (bytes: Uint8Array): Blob => new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'application/zip' })
const lazyLoad = () => import('fflate')

async function unpack({ file, filter }: Unzipping): Promise<[name: string, content: Uint8Array<ArrayBuffer>][]> {
  const [{ unzip }, buffer] = await Promise.all([lazyLoad(), file.arrayBuffer()])
  let total = 0
  const isWanted = ({ name, originalSize }: UnzipFileInfo) => {
    if (isOfSystem(name) || !filter({ name, size: originalSize })) return false
    total += originalSize
    if (total > maxUnpackedBytes)
      throw new TavrikError('BAD_REQUEST', 'The archive holds more than can be unpacked here')
    return true
  }
  return new Promise((resolve, reject) => {
    const options = { filter: isWanted }
    unzip(new Uint8Array(buffer), options, (error, entries) =>
      error ? reject(error) : resolve(Object.entries(entries) as [string, Uint8Array<ArrayBuffer>][]),
    )
  })
}

function unzip(given: Unzipping & { parseAsBlob: true }): Promise<Map<string, Blob>>
function unzip(given: Unzipping & { parseAsBlob?: false }): Promise<Map<string, string>>
async function unzip({
  parseAsBlob = false,
  ...given
}: Unzipping & { parseAsBlob?: boolean }): Promise<Map<string, Blob | string>> {
  const decoder = new TextDecoder()
  const read = (name: string, content: Uint8Array<ArrayBuffer>) => {
    const extension = name.slice(name.lastIndexOf('.') + 1)
    return parseAsBlob
      ? new Blob([content], { type: fileExtensionToMimetype(extension) ?? 'application/octet-stream' })
      : decoder.decode(content)
  }
  return new Map((await unpack(given)).map(([name, content]) => [name, read(name, content)]))
}

export const TavrikZipService = {
  /** Answers with what was taken, by its path in the archive. */
  unzip,
  async zipMultiple({ filesByName }: { filesByName: Readonly<Record<string, Blob>> }): Promise<Blob> {
    const [{ zipSync }, ...contents] = await Promise.all([
      lazyLoad(),
      ...Object.entries(filesByName).map(
        async ([name, file]) => [name, new Uint8Array(await file.arrayBuffer())] as const,
      ),
    ])
    return asZip(zipSync(Object.fromEntries(contents)))
  },
  /** Takes the bytes away from whoever hands them in. */
  async zipAsync(tree: PackingTree): Promise<Blob> {
    const { zip } = await lazyLoad()
    return new Promise((resolve, reject) => {
      zip(tree as AsyncZippable, { consume: true }, (error, bytes) => (error ? reject(error) : resolve(asZip(bytes))))
    })
  },
}
