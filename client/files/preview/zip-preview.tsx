/** What lies in an archive, by folder. Each file can be looked at and taken out. */
import { component, text } from '#client/core'
import { Button, iconOf, List, ListRow, ListSection } from '#client/ui'
import { TavrikZipService } from '../zip-service'
import { type BlobPreviewProps, Page, ReadBlob } from './page'

interface PackedFile {
  filename: string
  content: Blob
}
interface Folder {
  /** Empty for the top. */
  dir: string
  files: PackedFile[]
}

async function readArchive(file: Blob): Promise<Folder[]> {
  const folders = new Map<string, PackedFile[]>()
  for (const [path, content] of await TavrikZipService.unzip({
    file,
    filter: ({ size }) => size > 0,
    parseAsBlob: true,
  })) {
    const end = path.lastIndexOf('/')
    const dir = path.slice(0, Math.max(end, 0))
    folders.set(dir, [...(folders.get(dir) ?? []), { filename: path.slice(end + 1), content }])
  }
  return [...folders].map(([dir, files]) => ({ dir, files })).sort((a, b) => (a.dir < b.dir ? -1 : 1))
}

const PackedFileRow = component<PackedFile>('tavrikPackedFile', ({ filename$, content$ }, scope) => {
  const files = scope.service('TavrikFileService')
  const dialogs = scope.service('TavrikUiDialogService')
  return () => {
    const filename = filename$.getValue()
    const blob = content$.getValue()
    return (
      <ListRow
        icon={iconOf(files.getIconForFile({ mimetype: blob.type }))}
        title={filename}
        subTitle={files.formatFileSize(blob.size)}
        onPress={() => void dialogs.show('TavrikUiBlobPreviewDialog', { blob, blobName: filename })}
        actions={
          <Button
            kind="quiet"
            icon="download"
            label={text('FILES.PREVIEW.DOWNLOAD_FILE', { fileName: filename })}
            onPress={() => void files.downloadBlob({ blob, filename })}
          />
        }
      />
    )
  }
})

export const ZipPreview = ({ blob, action }: BlobPreviewProps) => (
  <Page>
    <ReadBlob blob={blob} action={action} read={readArchive}>
      {folders => (
        <List>
          {folders.map(({ dir, files }) => (
            <ListSection key={dir} header={dir || undefined}>
              {files.map(file => (
                <PackedFileRow key={file.filename} {...file} />
              ))}
            </ListSection>
          ))}
        </List>
      )}
    </ReadBlob>
  </Page>
)
