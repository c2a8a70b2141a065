/** Files in the phone app: fetched once into the device's cache, and opened with the app that the system has for them. */
import type { DeviceShell } from '#client/core'
import type { StoredFile } from '#contract/files'
import { normalizeFileName } from './kinds'

type FetchFile = (file: StoredFile, signal: AbortSignal) => Promise<Blob>

/** None in a browser, and where the device lacks something to open files with. */
export const findDeviceFiles = (shell: DeviceShell | undefined, fetchFile: FetchFile) =>
  shell?.files?.open && makeDeviceFiles(shell, shell.files, shell.files.open, fetchFile)

type Files = NonNullable<DeviceShell['files']>

function makeDeviceFiles(
  { platform, isPaused$ }: DeviceShell,
  { folders, find }: Files,
  openFile: NonNullable<Files['open']>,
  fetchFile: FetchFile,
) {
  // Nothing but dots names another folder.
  const nameOf = (name: string) => normalizeFileName(name).replace(/^\.+$/, '') || 'tavrik'

  /** Resolves with the address on the device, as the others do. */
  async function write(folderAddress: string, name: string, content: Blob): Promise<string> {
    const file = await (await find(folderAddress)).file(name, { create: true })
    try {
      await file.write(content)
    } catch (error) {
      // Half a file must not pass for all of it.
      await file.remove()
      throw error
    }
    return file.address
  }
  async function keep(file: StoredFile, signal: AbortSignal): Promise<string> {
    const cache = await find(folders.externalCache ?? folders.cache)
    const folder = await cache.folder(file.shortId, { create: true })
    const name = nameOf(file.fileName)
    const kept = await folder.file(name).catch(() => undefined)
    // The system may have ended the app in the middle of writing.
    const isWhole = kept && (file.size == null || (await kept.getFile()).size === file.size)
    return isWhole ? kept.address : write(folder.address, name, await fetchFile(file, signal))
  }
  async function open(address: string, mimetype: string | null): Promise<void> {
    if (isPaused$.getValue() && platform !== 'ios') throw new Error('No file opens while the app is paused.')
    await openFile(address, mimetype || 'application/octet-stream')
  }

  return {
    open,
    fetch(file: StoredFile): { promise: Promise<string>; abort(): void } {
      const request = new AbortController()
      return { promise: keep(file, request.signal), abort: () => request.abort() }
    },
    /** Into the folder in which people look for it. */
    async save({ blob, filename }: { blob: Blob; filename: string }): Promise<void> {
      const folder = platform === 'ios' ? folders.documents : folders.externalData
      await open(await write(folder ?? folders.cache, nameOf(filename), blob), blob.type)
    },
  }
}
