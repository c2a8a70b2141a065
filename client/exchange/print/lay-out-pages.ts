/** Runs in the frame that is printed, since the library lays out the page in which it runs. */
import { Previewer } from 'pagedjs'

await new Previewer().preview()
