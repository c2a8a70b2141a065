import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'

export interface FilePreviewInput {
  /** The one that is shown first; without it the first of `files`. */
  file?: StoredFile | null
  /** Those to step through. */
  files?: readonly StoredFile[] | null
  /** Stands above every file, instead of its own name. */
  filename?: string
  /** To which the first file belongs. */
  entry?: ListEntry | null
  /** Takes a picture with what was drawn on it. `canAnnotate` says that there is one: without it nobody can draw on pictures. */
  handleAnnotations?: (annotated: AnnotatedFile) => unknown
  canAnnotate?: boolean
}

export interface AnnotatedFile {
  file: File
  filePreviewDialog: { cancel(reasonToClose?: string): Promise<void> }
}
