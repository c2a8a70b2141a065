import './upload.css'
import { ClipboardService, mount, type ObservableValue, type Scope, type Stop, text } from '#client/core'
import { Icon } from '../icons/icon'

interface FileDrop {
  /** Is set while files are held over the element. */
  filesDraggedOver$?: ObservableValue<boolean>
  /** Then says over all of the element that they can be dropped. */
  addOverlay?: boolean
}

/**
 * `directive(fileDragAndDrop(scope, upload, { addOverlay: true }))`: takes files that people bring from outside of the
 * page.
 */
export const fileDragAndDrop =
  (scope: Scope, onFilesDropped: (files: File[]) => void, { filesDraggedOver$, addOverlay }: FileDrop = {}) =>
  (element: HTMLElement): Stop | undefined => {
    if (scope.service('DeviceShell')) return undefined
    const life = scope.child('file drop')
    // A picture of this page that somebody drags by accident also comes as a file.
    const events = life.service('TavrikGlobalEventService')
    const hasFiles = ({ dataTransfer }: DragEvent) =>
      Boolean(dataTransfer?.types.includes('Files')) && !events.theUserIsDraggingAnElementFromOurOwnSite
    const isAcrossEdge = ({ relatedTarget }: DragEvent) => !element.contains(relatedTarget as Node | null)
    let over: Scope | undefined
    const leave = () => over?.end()

    life.listen<DragEvent>(element, 'dragenter', event => {
      if (!hasFiles(event) || (over && !over.isEnded)) return
      over = life.child('over')
      filesDraggedOver$?.setValue(true)
      over.own(() => filesDraggedOver$?.setValue(false))
      over.listen(window, 'drop', leave, { capture: true })
      if (addOverlay) showOverlay(over, element)
    })
    life.listen<DragEvent>(element, 'dragleave', event => isAcrossEdge(event) && leave())
    life.listen<DragEvent>(element, 'drop', event => {
      // Of places inside each other, the innermost takes them.
      if (!hasFiles(event) || event.defaultPrevented) return
      event.preventDefault()
      const dropped = [...(event.dataTransfer?.files ?? [])]
      const items = [...(event.dataTransfer?.items ?? [])].filter(({ kind }) => kind === 'file')
      const files = dropped.filter(({ size }, index) => size > 0 && !items[index]?.webkitGetAsEntry()?.isDirectory)
      if (files.length < dropped.length) {
        life.service('ToastService').error(text('FILES.UPLOAD.SOME_FILES_COULD_NOT_BE_UPLOADED'), {
          message: text('FILES.UPLOAD.EMPTY_FILES_DROP_ERROR'),
        })
      }
      if (files.length) onFilesDropped(files)
    })
    return () => life.end()
  }

/** It lies over the element, not in it: what is in there belongs to a component. */
function showOverlay(scope: Scope, element: HTMLElement): void {
  const { left, top, width, height } = element.getBoundingClientRect()
  const overlay = Object.assign(document.createElement('div'), { className: 'tavrik-file-drag-and-drop__overlay' })
  Object.assign(overlay.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  document.body.append(overlay)
  scope.own(() => overlay.remove())
  mount(
    scope,
    overlay,
    <>
      <Icon name="cloud-upload" size="l" />
      {text('FILES.UPLOAD.DROP_FILES_HERE')}
    </>,
  )
}

/** The files of a paste, but for the picture that some programs add to a copied text. */
export const pastedFiles = ({ clipboardData }: ClipboardEvent): File[] =>
  clipboardData && !ClipboardService.areFilesBesideText({ clipboardData }) ? [...clipboardData.files] : []
