/**
 * `TavrikMobileUpdateService`: the page inside the phone app is replaced without a new release of the app. An update is
 * installed when the app starts, never while somebody works.
 */
import { type Needs, ObservableValue, timeout } from '#client/core'
import type { DeviceLiveUpdate, LiveUpdateEvents } from './device-shell'

export interface TavrikMobileUpdateService {
  /** Rejects unless one was downloaded. */
  isUpdateAvailableForInstallation(): Promise<void>
  fetchUpdate(): Promise<void>
  installUpdate(): Promise<void>
  getVersionInfo(): Promise<Readonly<Record<string, string>>>
  onDeviceReady(): Promise<void>
  updateOnResume(): Promise<void>
  /** For whoever develops the app. */
  tellEvents(): void
}
declare module '#client/core' {
  interface Services {
    TavrikMobileUpdateService: TavrikMobileUpdateService
  }
}

/** In milliseconds. */
const maxSplashMs = 2000
const events: readonly (keyof LiveUpdateEvents)[] = [
  'updateIsReadyToInstall',
  'updateLoadFailed',
  'updateInstallFailed',
]

export const updateNeeds = ['DeviceShell', 'TavrikStore', 'BackgroundsService', 'ToastService'] as const

export function makeUpdateService(needed: Needs<(typeof updateNeeds)[number]>): TavrikMobileUpdateService {
  const { DeviceShell: shell, TavrikStore, BackgroundsService, ToastService } = needed
  async function findPlugin(): Promise<DeviceLiveUpdate> {
    if (!shell?.liveUpdate) throw new Error('The live update plugin is not installed')
    return shell.liveUpdate
  }
  const fetchUpdate = async () => (await findPlugin()).fetch()
  const installUpdate = async () => (await findPlugin()).install()
  async function isUpdateAvailableForInstallation(): Promise<void> {
    if (!(await (await findPlugin()).isReadyToInstall())) throw new Error('No update is ready')
  }
  /** Nobody waits for it, and who goes without keeps the version that they have. */
  const fetchQuietly = () => void fetchUpdate().catch(() => {})

  async function install(): Promise<void> {
    // There the new page could not open a database that the old one holds.
    if (shell?.platform === 'ios') await TavrikStore.terminateIndexedDB().catch(() => {})
    await installUpdate().catch(() => {})
  }

  return {
    isUpdateAvailableForInstallation,
    fetchUpdate,
    installUpdate,
    getVersionInfo: async () => (await findPlugin()).getVersionInfo(),
    async onDeviceReady() {
      await isUpdateAvailableForInstallation().then(install, fetchQuietly)
      const hasBackground = new Promise(resolve => ObservableValue.when(BackgroundsService.activeBackground$, resolve))
      await timeout(hasBackground, maxSplashMs).catch(() => {})
      shell?.hideSplashScreen?.()
    },
    updateOnResume: () => isUpdateAvailableForInstallation().catch(fetchQuietly),
    tellEvents() {
      for (const name of events) {
        const words = name.replace(/[A-Z]/g, letter => ` ${letter.toLowerCase()}`)
        const message = words[0]?.toUpperCase() + words.slice(1)
        const type = message.includes('failed') ? 'error' : ''
        shell?.liveUpdate?.on(name, () => {
          ToastService.create({ title: 'Mobile Update', message, type, showOkayButton: true, uniqueKey: name })
        })
      }
    },
  }
}
