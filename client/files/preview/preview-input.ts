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
  /** Hears which file the user has deleted: not always the one that was shown first. */
  onDeleted?: (file: StoredFile) => void
}

export interface AnnotatedFile {
  file: File
  /** On which the user has drawn. */
  original: StoredFile
  filePreviewDialog: { cancel(reasonToClose?: string): Promise<void> }
}
