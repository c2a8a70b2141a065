/*
 * Sample states for bringing files: `FilesSelect` with and without the limit to one picture, and a
 * plain list row made into a drop target. Each component keeps the names of the last files in its
 * own observable, which its render function shows.
 */
import { component, directive, ObservableValue } from '#client/core'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { fileDragAndDrop } from './file-drop'
import { FilesSelect } from './files-select'
import { isFileLink, type SelectedFile } from './selected-file'

export const title = 'Bringing files'

/**
 * A link has its name in `fileName`, a `File` in `name`, so the two must be told apart first.
 */
const namesOf = (files: readonly SelectedFile[]) =>
  files.map(file => (isFileLink(file) ? file.fileName : file.name)).join(', ')

const Select = component<{ imageOnly?: boolean }>('sampleFilesSelect', ({ imageOnly$ }) => {
  // Empty until something is selected, which keeps the status paragraph off the page.
  const names$ = ObservableValue('')
  return () => (
    <>
      <FilesSelect
        imageOnly={imageOnly$.getValue()}
        allowMultiple={!imageOnly$.getValue()}
        onFilesSelected={files => names$.setValue(namesOf(files))}
      />
      {names$.getValue() && <p role="status">{names$.getValue()}</p>}
    </>
  )
})

const Target = component('sampleFileTarget', (_, scope) => {
  const names$ = ObservableValue('Drop files on this row')
  const takes = directive(fileDragAndDrop(scope, files => names$.setValue(namesOf(files)), { addOverlay: true }))
  return () => (
    <ListSection>
      <ListRow ref={takes} icon="paperclip" title="Attachments" subTitle={names$.getValue()} />
    </ListSection>
  )
})

export const states = {
  'From every source': () => <Select />,
  'One picture': () => <Select imageOnly />,
  'Any place can take a drop': () => <Target />,
}
