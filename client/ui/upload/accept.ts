/** Which files a caller takes, and so which sources are worth offering. */
import { escapeRegExp } from 'es-toolkit'
import { mimetypeIs } from '#shared/files/mimetypes'
import { isFileLink, type SelectedFile } from './selected-file'

export interface UploadConditions {
  /** Patterns such as "image/*", with commas between them. No endings of names. */
  accept?: string
  imageOnly?: boolean
  /** Each is allowed unless it says false. */
  allowImages?: boolean
  allowDrawings?: boolean
  allowLinks?: boolean
  allowVideos?: boolean
  allowAudio?: boolean
}

export type Rules = ReturnType<typeof rulesOf>

/**
 * Brings the wishes of a caller into one set of answers. `imageOnly` wins over `accept`, and
 * without either there are no patterns, which lets every type through.
 */
export function rulesOf(wanted: UploadConditions) {
  const { allowImages = true, allowDrawings = true, allowLinks = true, allowVideos = true, allowAudio = true } = wanted
  if (wanted.imageOnly && wanted.accept)
    console.warn('Passing both imageOnly and accept is not supported. Ignoring accept.')
  const accept = wanted.imageOnly ? 'image/*' : wanted.accept || undefined
  const written = accept?.split(',').flatMap(pattern => pattern.trim().toLowerCase() || [])
  const patterns = written?.filter(pattern => !pattern.startsWith('.'))
  if (patterns?.length !== written?.length) console.warn('File extensions are not supported by tavrik-ui-files-select.')
  const tests = patterns?.map(pattern => new RegExp(pattern.split('*').map(escapeRegExp).join('.*')))
  const images = allowImages && (patterns?.some(mimetypeIs.image) ?? true)
  // A kind needs both its flag and a pattern that fits. Drawings also need images, and links are
  // offered only where no patterns are set.
  return {
    accept,
    imageOnly: patterns?.every(mimetypeIs.image) ?? false,
    images,
    drawings: images && allowDrawings,
    videos: allowVideos && (patterns?.some(mimetypeIs.video) ?? true),
    audio: allowAudio && (patterns?.some(mimetypeIs.audio) ?? true),
    links: allowLinks && !patterns,
    // Looks at the type alone. The `allow` flags decide what is offered, not what passes here.
    accepts: (file: SelectedFile): boolean =>
      tests?.some(test => test.test((isFileLink(file) ? file.mimetype : file.type) ?? '')) ?? true,
  }
}
