/** What kind of file something is, how that looks, and how it can be shown. Knows nothing of where files lie. */
import type { Needs, Services } from '#client/core'
import type { StoredFile } from '#contract/files'
import { thirdPartyFileProviders } from '#shared/constants/data-model/connections'
import { mimetypeIs } from '#shared/files/mimetypes'

/** As much of a stored file as its looks depend on. */
export type FileLike = Partial<Pick<StoredFile, 'id' | 'fileName' | 'mimetype' | 'provider'>>
type MaybeFile = FileLike | null | undefined

const supportedFileTypesForPreview = [
  'image',
  'zip',
  'text',
  'csv',
  'word',
  'excel',
  'video',
  'audio',
  'pdf',
  'markdown',
  'code',
] as const
/**
 * Derived from the list, so that a mode added there is allowed here as well.
 */
export type PreviewMode = (typeof supportedFileTypesForPreview)[number]

/**
 * Split at any white space, so the list may run over several lines. Entries must be in lower case,
 * as `getFileExtension` returns them.
 */
const codeExtensions = new Set(
  `js jsx ts tsx json html xml css sass scss php sql dart coffee java kt py go scala lua erl elm swift rb a b c d e f fs p m j cpp r rs sh bash
  groovy lisp delphi clj adb pl hs`.split(/\s+/),
)

/** For files out of archives, which know their names only. */
const mimetypes = new Map(
  Object.entries({
    'image/bmp': 'bmp psp',
    'image/gif': 'gif',
    'image/jpeg': 'jpeg jpg jpe',
    'image/jp2': 'jp2',
    'image/png': 'png',
    'image/svg': 'svg',
    'text/plain': 'txt',
    'text/csv': 'csv',
    'application/msword': 'doc docx',
    'application/vnd.ms-excel': 'xls xlsx',
    'video/mp4v-es': 'mp4',
    'audio/mpeg': 'mp3',
    'application/zip': 'zip',
    'application/pdf': 'pdf',
  }).flatMap(([mimetype, extensions]) => extensions.split(' ').map(extension => [extension, mimetype] as const)),
)

const providerIcons: Readonly<Record<string, string>> = {
  [thirdPartyFileProviders.BOX]: 'fa fa-square',
  [thirdPartyFileProviders.DROPBOX]: 'fa fa-dropbox',
  [thirdPartyFileProviders.ONE_DRIVE]: 'fa fa-windows',
  [thirdPartyFileProviders.GOOGLE_DRIVE]: 'fa fa-google',
  [thirdPartyFileProviders.LINK]: 'fa fa-external-link',
}
/**
 * The first kind whose test holds wins, so order matters. Each name has to be a test of
 * `mimetypeIs` and, for its colour, a key of `kindColors`.
 */
const kindIcons = [
  ['text', 'fa fa-file-text-o'],
  ['image', 'fa fa-file-image-o'],
  ['audio', 'fa fa-file-audio-o'],
  ['excel', 'fa fa-file-excel-o'],
  ['powerpoint', 'fa fa-file-powerpoint-o'],
  ['word', 'fa fa-file-word-o'],
  ['pdf', 'fa fa-file-pdf-o'],
  ['video', 'ti ti-play2'],
] as const
/** Names of the palette, for the signs of files among others. */
const kindColors = {
  text: 'blue',
  image: 'violet',
  audio: 'orange',
  excel: 'green',
  powerpoint: 'orange',
  word: 'blue',
  pdf: 'red',
  video: 'magenta',
} as const
const usualIcon = 'fa fa-file-o'

/**
 * Compared as whole types: "image/bmp" is a picture but gets no thumbnail. Videos are let in by
 * `hasThumbnail` itself.
 */
const thumbnailTypes = ['image/jpeg', 'image/png', 'image/webp', 'image/tiff', 'image/gif']
/**
 * The position is the power of 1000 that `formatSize` works out, so the order must stay.
 */
const byteUnits = ['byte', 'kilobyte', 'megabyte', 'gigabyte'] as const

/** Without what systems refuse in the names of files. */
export const normalizeFileName = (name: string): string => name.trim().replace(/[$/<>:"\\|?* ]/g, '_')

/**
 * A dot and up to five letters or digits at the very end, with a letter right after any leading
 * digits. ".mp4" and ".7z" are endings, the ".2" of "v1.2" is not.
 */
const ending = /\.(?=\d*\p{L})[\p{L}\d]{1,5}$/u
/** A new name as people type it. Without the ending of the old one nobody's computer knows what opens the file. */
export function renameFile(oldName: string, typed: string): string {
  // An empty name is returned as it is, so that it does not come back as a mere ending. If the old
  // name has none, nothing is added: "LICENSE" renamed to "Terms" is "Terms".
  const name = normalizeFileName(typed)
  return name && !ending.test(name) ? name + (ending.exec(oldName)?.[0] ?? '') : name
}

export function fileExtensionToMimetype(extensionOrName: string): string | undefined {
  const name = extensionOrName.trim().toLowerCase()
  // Without a dot `lastIndexOf` gives -1 and the slice starts at 0, so a bare "svg" is looked up
  // whole.
  return mimetypes.get(name.slice(name.lastIndexOf('.') + 1))
}

/**
 * Unlike in the lookup above, a name without a dot has no extension here: "LICENSE" gives null.
 */
export function getFileExtension({ fileName }: Pick<FileLike, 'fileName'>): string | null {
  const parts = (fileName ?? '').split('.')
  return parts.length < 2 ? null : (parts.at(-1)?.toLowerCase() ?? null)
}

/**
 * Own keys only: a provider called "constructor" would otherwise find a function of every object
 * instead of an icon.
 */
const getIconForProvider = (provider: string): string =>
  Object.hasOwn(providerIcons, provider) ? (providerIcons[provider] as string) : usualIcon
const findKind = (file: MaybeFile) => kindIcons.find(([kind]) => mimetypeIs[kind](file?.mimetype))
/**
 * Says that it is no link, not that a preview exists; `canPreviewFile` answers that. For a PDF at
 * a provider the two can differ.
 */
const canBePreviewed = (file: MaybeFile): boolean => Boolean(file && !file.provider)

export function hasThumbnail(file: MaybeFile): boolean {
  // A file without an id is refused whatever its type, and so is a link.
  if (!file?.id || file.provider) return false
  return thumbnailTypes.includes(file.mimetype ?? '') || mimetypeIs.video(file.mimetype)
}

/**
 * The name has a say too, because a general type such as "application/octet-stream" tells nothing
 * about "a.md".
 */
const isMarkdownFile = (file: FileLike): boolean =>
  mimetypeIs.markdown(file.mimetype) || getFileExtension(file) === 'md'

/** The first that fits counts. */
function findPreviewMode(file: MaybeFile, canShowPdf: boolean): PreviewMode | null {
  const mimetype = file?.mimetype
  // Without a type even a telling name does not help: "a.py" alone has no mode.
  if (!file || !mimetype) return null
  if (mimetypeIs.image(mimetype)) return 'image'
  if (mimetypeIs.audio(mimetype)) return 'audio'
  if (mimetypeIs.video(mimetype)) return 'video'
  if (mimetypeIs.pdf(mimetype)) return canShowPdf ? 'pdf' : null
  if (mimetypeIs.excel(mimetype)) return 'excel'
  // Has to come before the test for text, which holds for this type as well and would show a table
  // as plain text.
  if (mimetype === 'text/csv') return 'csv'
  if (mimetypeIs.word(mimetype)) return 'word'
  if (mimetypeIs.text(mimetype)) return 'text'
  if (isMarkdownFile(file)) return 'markdown'
  // Reached only by types that nothing above has claimed, so the name decides last: "main.PY" as
  // "application/octet-stream" is code.
  if (codeExtensions.has(getFileExtension(file) ?? '')) return 'code'
  return mimetypeIs.zip(mimetype) ? 'zip' : null
}

const joinParts = (...parts: unknown[]): string => parts.filter(Boolean).join(' · ')

export function makeFileKinds({ FormatService, globals }: Needs<'FormatService' | 'globals'>) {
  // The flag is read at each call and not kept from the setup.
  const getPreviewMode = (file: MaybeFile) => findPreviewMode(file, !globals.isMobileApp)

  return {
    normalizeFileName,
    fileExtensionToMimetype,
    mimetypeIs,
    supportedFileTypesForPreview,
    canBePreviewed,
    canBeShownAsImage: (file: MaybeFile): boolean => canBePreviewed(file) && mimetypeIs.image(file?.mimetype),
    canBePlayedAsAudio: (file: MaybeFile): boolean => canBePreviewed(file) && mimetypeIs.audio(file?.mimetype),
    canBePlayedAsVideo: (file: MaybeFile): boolean => canBePreviewed(file) && mimetypeIs.video(file?.mimetype),
    isVideoFile: (file: MaybeFile): boolean => mimetypeIs.video(file?.mimetype),
    isGifFile: (file: MaybeFile): boolean => mimetypeIs.gif(file?.mimetype),
    getIconForProvider,
    // The provider goes first: a link shows where it leads, and not what kind of file is there.
    getIconForFile: (file: MaybeFile): string =>
      file?.provider ? getIconForProvider(file.provider) : (findKind(file)?.[1] ?? usualIcon),
    /** A name of the palette; none for a link, and for what has no kind. */
    getColorForFile: (file: MaybeFile): string | undefined =>
      file?.provider ? undefined : kindColors[findKind(file)?.[0] as keyof typeof kindColors],
    formatFileSize: (size: number): string => formatSize(size, FormatService),
    /** "1.2 MB · Mara Lindqvist · Yesterday 14:05" */
    getFileInfoString: (file: Partial<StoredFile> | null | undefined): string =>
      joinParts(
        file?.size && formatSize(file.size, FormatService),
        file?.userDisplayName,
        FormatService.dateLocaleHumanized(file?.created_at),
      ),
    /** For a file that lies on this device only. */
    getFileBlobInfoString: (blob: Blob & { lastModified?: number }): string =>
      joinParts(
        blob.size && formatSize(blob.size, FormatService),
        blob.type,
        blob.lastModified && FormatService.dateLocale(blob.lastModified),
      ),
    getFileExtension,
    getPreviewMode,
    // Follows `getPreviewMode`, so the answer for a PDF is no in the mobile app.
    canPreviewFile: (file: MaybeFile): boolean => getPreviewMode(file) !== null,
    hasThumbnail,
  }
}

function formatSize(size: number, { formatBytes }: Services['FormatService']): string {
  // Three digits make one step: 22_000 gives 1, and 1_234_567 gives 2. The lower bound of 1 keeps
  // a size of 0 from a logarithm of minus infinity; the upper one leaves what is beyond gigabytes
  // in gigabytes.
  const power = Math.min(Math.floor(Math.log10(Math.max(size, 1)) / 3), byteUnits.length - 1)
  // Bytes and kilobytes are whole, larger units have one decimal, so 1_234_567 becomes 1.2.
  // `Number` drops a zero at the end: 2_000_000 is 2 and not 2.0.
  return formatBytes(Number((size / 1000 ** power).toFixed(power > 1 ? 1 : 0)), byteUnits[power] ?? 'byte')
}
