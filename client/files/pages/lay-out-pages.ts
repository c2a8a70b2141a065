/** Runs in the frame that is printed, since the library lays out the page in which it runs. */
import { Previewer } from 'pagedjs'

const { dataset } = document.documentElement
try {
  await new Previewer().preview()
  dataset.pages = 'ready'
} catch {
  dataset.pages = 'failed'
}
