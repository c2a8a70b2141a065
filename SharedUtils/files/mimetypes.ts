/** What kind of file a mimetype, or a pattern like `image/*`, stands for. */
import { mapValues } from 'es-toolkit'

const kinds = {
  // Markup and programs are not plain texts: they have previews of their own.
  text: /^text\/(?!markdown|html|css|xml|javascript|x-)/i,
  image: /^image\//i,
  audio: /^audio\//i,
  video: /^video\//i,
  excel: /^application\/vnd\.(ms-excel|openxmlformats-officedocument\.spreadsheetml)/i,
  powerpoint: /^application\/vnd\.(ms-powerpoint|openxmlformats-officedocument\.presentationml)/i,
  word: /^application\/(msword|vnd\.ms-word|vnd\.openxmlformats-officedocument\.wordprocessingml)/i,
  pdf: /^application\/(x-)?pdf\b/i,
  markdown: /^text\/(x-)?markdown\b/i,
  zip: /^application\/(x-)?zip\b/i,
  gif: /^image\/gif\b/i,
}

export const mimetypeIs = mapValues(
  kinds,
  pattern =>
    (mimetype?: string | null): boolean =>
      pattern.test(mimetype ?? ''),
)
