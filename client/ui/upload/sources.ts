/** Where files come from besides the browser's own choice, as far as device, settings and caller allow. */
import { type DeviceShell, findService, type Scope, text } from '#client/core'
import { findDialog } from '../dialog/find-dialog'
import type { IconName } from '../icons/names'
import type { Rules } from './accept'
import { canRecordAudio } from './audio-recorder'
import { selectBoxFiles, selectDropboxFiles, selectGoogleDriveFiles } from './outside-pickers'
import { recordAudio } from './record-audio'
import type { SelectedFile } from './selected-file'

/**
 * The `id` also serves as the row's key, so it must be unique in a list. The title is a function,
 * so its text is looked up when it is needed.
 */
export interface UploadSource {
  id: string
  title: () => string
  icon: IconName
  /** Rejects with an error when something breaks, and with anything else when people leave. */
  selectFiles(): Promise<readonly SelectedFile[]>
}

const source = (
  id: string,
  title: UploadSource['title'],
  icon: IconName,
  selectFiles: UploadSource['selectFiles'],
): UploadSource => ({
  id,
  title,
  icon,
  selectFiles,
})

export function sourcesOf(scope: Scope, rules: Rules): UploadSource[] {
  const shell = scope.service('DeviceShell')
  const globals = findService(scope, 'globals')
  // These stores answer with links, so they need `rules.links`, and they are left out inside the
  // device app. Whatever is missing, the empty object lets the destructuring yield `undefined` for
  // each store.
  const { dropbox, googleDrive, box } = (rules.links && !shell && globals?.filePickers) || {}
  const enterLink = () => scope.service('TavrikUiDialogService').createDialog('FileLinkDialog').open()
  const draw = rules.drawings && findDialog(scope, 'TavrikUiDrawDialog')
  // The order here is the order of the rows. A source that is not offered leaves a falsy entry,
  // which the `flatMap` at the end drops. In a browser with only Dropbox configured, no drawing,
  // and links and recording possible, the two other stores and the drawing fall out and three
  // sources remain.
  return [
    ...(shell ? ofDevice(shell, rules) : []),
    dropbox &&
      source(
        'Dropbox',
        () => 'Dropbox',
        'brand-dropbox',
        () => selectDropboxFiles(dropbox),
      ),
    googleDrive &&
      source(
        'Google Drive',
        () => 'Google Drive',
        'brand-google-drive',
        () => selectGoogleDriveFiles(googleDrive),
      ),
    box &&
      source(
        'Box',
        () => 'Box',
        'box',
        () => selectBoxFiles(box),
      ),
    rules.links && source('Link', () => text('FILES.UPLOAD.ENTER_LINK'), 'link', enterLink),
    rules.audio &&
      canRecordAudio(shell) &&
      source(
        'tavrik-record-audio',
        () => text('FILES.UPLOAD.RECORD_AUDIO'),
        'microphone',
        () => recordAudio(scope),
      ),
    draw &&
      source(
        'tavrik-draw',
        () => text('UI.FILES.DRAW'),
        'scribble',
        async () => [(await draw({}).open()).file],
      ),
  ].flatMap(each => each || [])
}

function ofDevice(
  { files, media, platform }: DeviceShell,
  { images, videos, imageOnly, accept }: Rules,
): (UploadSource | false | undefined)[] {
  // Both services are needed: without `media` even the plain choice of a file is not offered.
  if (!files?.choose || !media) return []
  // Turns an address on the device into a `File`. The stored file is wrapped in a new one because
  // name and type can't be changed on an existing `File`; its own are used where the item has
  // none. No item gives an empty list, which counts as nothing chosen.
  const read = async (item: { address: string; name?: string; mimetype?: string } | undefined): Promise<File[]> => {
    if (!item) return []
    const stored = await (await files.find(item.address)).getFile()
    return [new File([stored], item.name ?? stored.name, { type: item.mimetype ?? stored.type })]
  }
  // Only the library can offer more than images, and only when the rules are not limited to images
  // and the platform is not Android.
  const picture = async (from: 'camera' | 'library') =>
    read({
      address: await media.takePicture({
        source: from,
        onlyImages: from === 'camera' || imageOnly || platform === 'android',
        quality: 80,
      }),
    })
  // The method, its answer and the first entry may each be missing. All three cases reach `read`
  // as `undefined`.
  const video = async () => read((await media.captureVideo?.({ limit: 1 }))?.[0])
  // Without a limit from the rules, every type is offered.
  const chosen = async () => read(await files.choose?.(accept ?? '*/*'))
  return [
    images &&
      source(
        'tavrik-mobile-app-photo-library',
        () => text('FILES.UPLOAD.PHOTO_LIBRARY'),
        'photo',
        () => picture('library'),
      ),
    images &&
      source(
        'tavrik-mobile-app-camera',
        () => text('FILES.UPLOAD.TAKE_PHOTO'),
        'camera',
        () => picture('camera'),
      ),
    videos &&
      media.captureVideo &&
      source('tavrik-mobile-app-photo-video', () => text('FILES.UPLOAD.RECORD_VIDEO'), 'video', video),
    !imageOnly && source('tavrik-mobile-app-file-picker', () => text('FILES.UPLOAD.SELECT_FILE'), 'paperclip', chosen),
  ]
}
