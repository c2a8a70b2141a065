/*
 * Draws the files of a field as small pictures or icons in a cell, and loads the component for the
 * editable row on demand.
 */
import { Icon, Picture, tip } from '#client/ui'
import { filePath } from '#contract/file-path'
import type { StoredFile } from '#contract/files'
import { type CellProps, defineFieldView, readValue } from '../field-view'

/**
 * An entry without files gives an empty list, so the cell can slice and map it.
 */
const filesOf = ({ entry, element }: CellProps) => (readValue(entry, element, 'filesData') ?? []) as StoredFile[]

const maxShown = 8
const thumbnailSize = 22
/**
 * A file with a provider gets the icon even if it is an image, and so does one without a mimetype.
 */
const isPicture = ({ provider, mimetype }: StoredFile) => !provider && Boolean(mimetype?.startsWith('image/'))

/**
 * The picture is requested at twice its height, 44 for 22, to stay sharp on dense screens.
 */
const File = (file: StoredFile) => (
  <span key={file.uuid} class="tavrik-cell-file" data-file={file.uuid} {...tip(file.fileName)}>
    {isPicture(file) ? (
      <Picture
        src={`${filePath(file.shortId)}/convert?h=${thumbnailSize * 2}`}
        height={thumbnailSize}
        alt={file.fileName}
      >
        <Icon name="file-text" />
      </Picture>
    ) : (
      <Icon name="file-text" />
    )}
  </span>
)

export default defineFieldView('Files', {
  iconClassNames: 'ti ti-attachment',
  lines: 'files',
  Cell: props => filesOf(props).slice(0, maxShown).map(File),
  dialog: 'row',
  Row: () => import('./files-row').then(file => file.FilesElementControlRows),
})
