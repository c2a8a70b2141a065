import './file-content.css'
import type { ComponentChildren } from 'preact'
import { component, findService, ObservableValue } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { ZoomContainer } from '#client/ui'
import type { FileLike, PreviewMode } from '../kinds'
import { objectUrl } from './object-url'
import { Broken, NotShown, Page } from './page'
import { SheetsPreview, TablePreview } from './table-preview'
import { TextPreview, WordPreview } from './text-previews'
import { ZipPreview } from './zip-preview'

interface FileContentProps {
  blob: Blob
  file: FileLike
  /** Offered below what can't be shown. */
  action?: ComponentChildren
}

/** The types by which browsers know what archives and older files call something else. */
const shownTypes: Partial<Record<PreviewMode, string>> = { pdf: 'application/pdf' }

/** Shows a file with what fits its kind. No content ever runs in this page: markup is sanitized, code and text stay text. */
export const FileContent = component<FileContentProps>('tavrikFileContent', ({ blob$, file$, action$ }, scope) => {
  const { getPreviewMode } = scope.service('TavrikFileService')
  const mode$ = scope.ComputedObservableValue(() => getPreviewMode(file$.getValue()))
  const shown$ = scope.ComputedObservableValue(() => {
    const blob = blob$.getValue()
    const mode = mode$.getValue()
    if (mode === 'image' && blob.type === 'image/svg') return new Blob([blob], { type: 'image/svg+xml' })
    const type = mode && shownTypes[mode]
    return type && blob.type !== type ? new Blob([blob], { type }) : blob
  })
  const url$ = objectUrl(scope, shown$)
  /** Older desktop apps show none inside a page. */
  const canShowPdf$ = ObservableValue.fromPromise(
    findService(scope, 'TavrikDesktopService')?.canPreviewPDFInIframe() ?? true,
    !findService(scope, 'TavrikDesktopService'),
  )
  /** The address that the browser can't read. */
  const broken$ = ObservableValue<string | undefined>(undefined)

  return () => {
    const file = file$.getValue()
    const blob = blob$.getValue()
    const url = url$.getValue()
    const name = file.fileName ?? ''
    const action = action$.getValue()
    const onError = () => broken$.setValue(url)
    if (url && url === broken$.getValue()) return <Broken action={action} />
    switch (mode$.getValue()) {
      case 'image':
        // Another picture begins at its own size.
        return (
          <ZoomContainer key={url} label={name}>
            <div class="tavrik-file-content__picture">
              <img class="tavrik-file-content__image" src={url} alt={name} onError={onError} />
            </div>
          </ZoomContainer>
        )
      case 'video':
        // biome-ignore lint/a11y/useMediaCaption: whoever brought the film has brought no captions
        return <video class="tavrik-file-content__video" src={url} controls playsInline onError={onError} />
      case 'audio':
        // biome-ignore lint/a11y/useMediaCaption: nor for a recording
        return <audio src={url} controls aria-label={name} onError={onError} />
      case 'pdf':
        return navigator.pdfViewerEnabled && canShowPdf$.getValue() ? (
          <iframe class="tavrik-file-content__frame" src={url} title={name} />
        ) : (
          <NotShown action={action} />
        )
      case 'text':
        return <TextPreview blob={blob} action={action} />
      case 'zip':
        return <ZipPreview blob={blob} action={action} />
      case 'csv':
        return <TablePreview blob={blob} action={action} />
      case 'excel':
        return <SheetsPreview blob={blob} action={action} />
      case 'word':
        return <WordPreview blob={blob} action={action} />
      case 'markdown':
        return (
          <Page>
            <DynamicComponent component="tavrik-markdown-file-preview" attributes={{ blob }} />
          </Page>
        )
      case 'code':
        return (
          <Page>
            <DynamicComponent component="tavrik-code-file-preview" attributes={{ blob, fileName: name }} />
          </Page>
        )
      default:
        return <NotShown action={action} />
    }
  }
})
