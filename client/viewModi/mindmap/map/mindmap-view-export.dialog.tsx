import { directive, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'

interface ExportedMap {
  /** A data URL. */
  data: string
  fileName: string
  /** Less than 1 where the map was too large for a picture of its full size. */
  scale?: number
}

/** Shows a mind map as a picture, and offers it as a file. */
export const MindmapViewExportDialog = defineDialog<ExportedMap, null>(
  'MindmapViewExportDialog',
  { size: 'extra-large', isForm: false },
  ({ data$, fileName$, scale$ }) => {
    /** A large map opens at its root. */
    const centre = directive((pane: HTMLElement) => {
      const image = pane.querySelector('img')
      const show = () =>
        pane.scrollTo((pane.scrollWidth - pane.clientWidth) / 2, (pane.scrollHeight - pane.clientHeight) / 2)
      image?.addEventListener('load', show)
      return () => image?.removeEventListener('load', show)
    })
    return () => {
      const scale = scale$.getValue() ?? 1
      return (
        <>
          <DialogHeader
            title={text('MINDMAP.EXPORT.TITLE')}
            submit={
              <a class="ui-button ui-button--primary" href={data$.getValue()} download={fileName$.getValue()}>
                {text('MINDMAP.EXPORT.DOWNLOAD')}
              </a>
            }
          />
          <DialogContent>
            {scale < 1 && <p class="ui-meta">{text('MINDMAP.EXPORT.SMALLER', { percent: Math.round(scale * 100) })}</p>}
            <div class="tavrik-mindmap-export ui-scroll" ref={centre}>
              <img src={data$.getValue()} alt={text('MINDMAP.EXPORT.TITLE')} />
            </div>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MindmapViewExportDialog: typeof MindmapViewExportDialog
  }
}
