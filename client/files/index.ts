/** Files: what they are, how they get here and away, and how they are shown. */

export { DrawingCanvas } from './drawing/drawing-canvas'
export { type Drawn, TavrikUiDrawingLogic } from './drawing/drawing-logic'
export { type DrawingTool, DrawingToolbar } from './drawing/drawing-toolbar'
export { FilesRows, type FilesRowsProps } from './entry-files/files-rows'
export { describeUpload, followUploads, type QueuedUpload } from './entry-files/queued-uploads'
export { UploadRow } from './entry-files/upload-rows'
export { FileFacts } from './file-facts'
export type { FileService } from './file-service'
export type { FileLike, PreviewMode } from './kinds'
export { layOutPages } from './pages/print-pages'
export { drawPdf, type PdfDefinition } from './pdf/draw-pdf'
export type { PdfColumn } from './pdf/pdf-table'
export type { AnnotatedFile, FilePreviewInput } from './preview/preview-input'
export { dataURItoBlob, getFileFromBlob, readFileAsText } from './read-files'
export type { ShareService } from './share-service'
export {
  formatDuration,
  ImageThumbnail,
  InlineGif,
  thumbnailDimensions,
  VideoThumbnail,
} from './thumbnails/thumbnails'
export { type PackingTree, TavrikZipService } from './zip-service'
