export { rulesOf } from './accept'
export {
  type AudioRecorder,
  canRecordAudio,
  formatSeconds,
  isRecordingAudio$,
  makeAudioRecorder,
} from './audio-recorder'
export { fileDragAndDrop, pastedFiles } from './file-drop'
export { FileInput } from './file-input'
export { FilesSelect, followPastes } from './files-select'
export type { FilePickerSettings } from './outside-pickers'
export { type FileLink, isFileLink, isUpload, type SelectedFile } from './selected-file'
export { sourcesOf } from './sources'
export type { FileUploadService } from './upload-service'
