import { carryOut, type Scope, text } from '#client/core'

/** Shows the picture of a map, or says that the browser could not make one. */
export function openMapImage(scope: Scope, name: string, image: { url: string; scale: number } | undefined): void {
  if (!image) {
    const message = text('MINDMAP.EXPORT.FOLD_FIRST')
    scope.service('ToastService').error(text('MINDMAP.EXPORT.FAILED'), { message })
    return
  }
  const fileName = `${name.replace(/[\\/:*?"<>|]+/g, ' ').trim() || 'map'}.png`
  const showing = scope
    .service('TavrikUiDialogService')
    .show('MindmapViewExportDialog', { data: image.url, scale: image.scale, fileName })
  carryOut(showing)
}
