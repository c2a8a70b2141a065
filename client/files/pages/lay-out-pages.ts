/**
 * Runs in the frame that is printed, since the library lays out the page in which it runs. Browsers break pages well by
 * themselves, but only while they print: before that, nothing but a library can show people the sheets, as the preview of
 * printed entries does. Where it fails on styles that are newer than it is, the browser's own pages are printed.
 */
import { Previewer } from 'pagedjs'

const { dataset } = document.documentElement
try {
  await new Previewer().preview()
  dataset.pages = 'ready'
} catch {
  dataset.pages = 'failed'
}
