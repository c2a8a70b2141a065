/** Files of the phone that are to hang on a new entry. Their bytes stay on the phone until the entry is there. */
import { type DeviceShell, type Scope, text } from '#client/core'
import type { IconName, MenuItem } from '#client/ui'

export interface DeviceFile {
  uri: string
  fileName?: string
  mimetype?: string
  /** Of one that was pasted, and lies nowhere on the device. */
  pasted?: File
}

/** The ways to add one. None outside the phone app. */
export function offerDeviceFiles(scope: Scope, onFile: (file: DeviceFile) => void): MenuItem[] {
  const { files, media, platform } = scope.service('DeviceShell') ?? ({} as Partial<DeviceShell>)
  if (!files?.choose || !media) return []

  async function choose(): Promise<DeviceFile | undefined> {
    const chosen = await files?.choose?.('*/*')
    return chosen && { uri: chosen.address, fileName: chosen.name, mimetype: chosen.mimetype }
  }
  const takePicture = (source: 'camera' | 'library') => async (): Promise<DeviceFile | undefined> => {
    const onlyImages = source === 'camera' || platform === 'android'
    const uri = await media.takePicture({ source, onlyImages, quality: 80 })
    const stored = await (await files.find(uri)).getFile()
    return { uri, fileName: stored.name, mimetype: stored.type }
  }
  const item = (title: string, icon: IconName, find: () => Promise<DeviceFile | undefined>): MenuItem => ({
    title,
    icon,
    onPress: () =>
      void find().then(
        file => file && onFile(file),
        reason => {
          // Whoever leaves the camera without a picture rejects with words of the system.
          if (reason instanceof Error)
            scope.service('ToastService').error(text('UI.FILES.SOURCE_FAILED', { source: title }), {
              message: text('UI.FILES.SOURCE_FAILED_TEXT'),
            })
        },
      ),
  })
  return [
    item(text('FILES.UPLOAD.PHOTO_LIBRARY'), 'photo', takePicture('library')),
    item(text('FILES.UPLOAD.TAKE_PHOTO'), 'camera', takePicture('camera')),
    item(text('FILES.UPLOAD.SELECT_FILE'), 'paperclip', choose),
  ]
}
