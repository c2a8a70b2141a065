/** Brings files from the server to this device, and from this page into files or onto paper. */
import { findService, isCancel, type Needs, type Services, text } from '#client/core'
import { describeError } from '#client/shell'
import type { StoredFile } from '#contract/files'
import { TavrikError } from '#shared/errors/errors'
import { findDeviceFiles } from './device-files'
import { hasThumbnail, normalizeFileName } from './kinds'
import { readFileAsBase64 } from './read-files'

/** As much of a stored file as its address needs. */
export type FileAddress = Pick<StoredFile, 'shortId'> & Partial<Pick<StoredFile, 'listId'>>
type ImageAddress = Parameters<Services['TavrikUrlService']['fileUrl']>[0] & { width?: number; height?: number }

type Dependencies = Needs<
  | 'TavrikUrlService'
  | 'HttpService'
  | 'DesktopShell'
  | 'DeviceShell'
  | 'Injector'
  | 'TavrikConfirmService'
  | 'ToastService'
>

/** Viewers and downloads read the content when they get to it. */
const addressLifetimeMs = 60_000

const nextTurn = (): Promise<void> => new Promise(resolve => setTimeout(resolve))

export function makeTransfers({
  TavrikUrlService: urls,
  HttpService,
  DesktopShell,
  DeviceShell,
  Injector,
  TavrikConfirmService,
  ToastService,
}: Dependencies) {
  const fileUrl = ({ shortId, listId }: FileAddress): string =>
    urls.fileUrl({ fileShortId: shortId, listId, relative: true })
  const fetchBlob = async (url: string, signal?: AbortSignal) => (await HttpService.fetch(url, { signal })).blob()
  const deviceFiles = findDeviceFiles(DeviceShell, (file, signal) => fetchBlob(fileUrl(file), signal))

  function imageUrl({ width, height, ...file }: ImageAddress): string {
    const inPixels = (name: string, size: number | undefined) =>
      Number.isFinite(size) ? [`${name}=${Math.round((size as number) * devicePixelRatio)}`] : []
    const sizes = [...inPixels('w', width), ...inPixels('h', height)]
    return urls.fileUrl(file) + (sizes.length ? `/convert?${sizes.join('&')}` : '')
  }

  function tellFailure(error: unknown): void {
    if (!isCancel(error))
      ToastService.error(text('FILES.PREVIEW.DOWNLOAD_FAILED'), { message: describeError(TavrikError.from(error)) })
  }

  /** `promise` settles when the file is there, when the browser has taken over, or when people know why it failed. */
  function downloadFile(file: StoredFile): { promise: Promise<unknown>; abort?(): void } {
    if (deviceFiles) {
      const { promise, abort } = deviceFiles.fetch(file)
      return { promise: promise.then(address => deviceFiles.open(address, file.mimetype)).catch(tellFailure), abort }
    }
    const desktop = findService(Injector, 'TavrikDesktopService')
    if (desktop) return { promise: desktop.downloadFile(file).promise.catch(() => {}) }
    return { promise: Promise.resolve(urls.openInNewTab(`${urls.getAbsolutePath(fileUrl(file))}?dl=true`)) }
  }

  async function downloadBlob({ blob, filename }: { blob: Blob; filename: string }): Promise<void> {
    if (deviceFiles) return deviceFiles.save({ blob, filename })
    const link = document.createElement('a')
    link.href = URL.createObjectURL(blob)
    link.download = normalizeFileName(filename) || 'tavrik'
    link.rel = 'noopener'
    link.hidden = true
    // Its click is nobody's.
    link.toggleAttribute('keep-dialogs-open-on-click')
    document.body.append(link)
    await nextTurn()
    link.click()
    link.remove()
    // Some browsers read the content only after the click was handled.
    setTimeout(() => URL.revokeObjectURL(link.href), addressLifetimeMs)
  }

  /** With another app of the device. People can give up while it is fetched. */
  async function openOnDevice(file: StoredFile): Promise<void> {
    if (!deviceFiles) return
    const { promise, abort } = deviceFiles.fetch(file)
    const title = text('FILES.PREVIEW.OPENING_FILE', { fileName: file.fileName.trim() })
    const address = TavrikConfirmService.cancelableSpinner({ title, promise, minTime: 100 }).catch(() => abort())
    await promise.catch(tellFailure)
    const kept = await address
    if (kept) await deviceFiles.open(kept, file.mimetype).catch(tellFailure)
  }
  /** With the sheet of the device. */
  async function shareFile(file: StoredFile): Promise<void> {
    const address = await deviceFiles?.fetch(file).promise.catch(tellFailure)
    if (address) await DeviceShell?.share?.({ subject: file.fileName, files: [address] })
  }

  /** Without a printer of its own the browser's viewer prints it: a PDF that is printed from a hidden frame can end the page. */
  async function printBlob({ blob, filename }: { blob: Blob; filename: string }): Promise<null> {
    const devicePrint = DeviceShell?.files?.print
    if (devicePrint) {
      await devicePrint({ base64: await readFileAsBase64(blob), jobName: filename })
      return null
    }
    if (deviceFiles) {
      await deviceFiles.save({ blob, filename })
      return null
    }
    const address = URL.createObjectURL(blob)
    setTimeout(() => URL.revokeObjectURL(address), addressLifetimeMs)
    const viewer = DesktopShell.openUrl ? null : open(address, '_blank')
    if (viewer) viewer.focus()
    else await downloadBlob({ blob, filename })
    return null
  }

  return {
    fileUrl,
    imageUrl,
    downloadFile,
    canDownloadFiles: (): boolean => !DeviceShell || deviceFiles !== undefined,
    canOpenOnDevice: (): boolean => deviceFiles !== undefined,
    openOnDevice,
    canShareFiles: (): boolean => deviceFiles !== undefined && DeviceShell?.share !== undefined,
    shareFile,
    downloadBlob,
    printBlob,
    /** With `format` the server is asked for the file in that one, such as "mp3". */
    downloadFileAsBlob: (file: FileAddress, { format }: { format?: string } = {}): Promise<Blob> =>
      fetchBlob(fileUrl(file) + (format ? `/convert${urls.stringifyQuery({ format })}` : '')),
    downloadFileAsArraybuffer: async ({ file }: { file: FileAddress }): Promise<ArrayBuffer> =>
      (await HttpService.fetch(fileUrl(file))).arrayBuffer(),
    async downloadFileThumbnailAsBlob(file: Parameters<typeof hasThumbnail>[0]): Promise<Blob> {
      if (!hasThumbnail(file)) throw new Error('No thumbnail available.')
      return fetchBlob(`/api/v1/files/${file?.id}/thumbnail`)
    },
    /** Out of one list, where it was looked at there: it may lie in others, too. */
    deprecateFile: ({ fileId, listId }: { fileId: number; listId?: number }) =>
      HttpService.ask('DELETE files/:fileAllId', { fileAllId: fileId, listId }),
  }
}
