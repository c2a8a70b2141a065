/**
 * The pickers of outside stores, each by its own script, which is loaded at its first use.
 * Leaving a picker rejects without a reason; what breaks rejects with an error, and the next try begins anew.
 */
import { withTimeout } from 'es-toolkit'
import { thirdPartyFileProviders } from '#shared/constants/data-model/connections'
import type { FileLink } from './selected-file'

/** Of whoever hosts the client. A store that is not named here is not offered. */
export interface FilePickerSettings {
  dropbox?: { scriptUrl: string; appKey: string }
  googleDrive?: { scriptUrl: string; clientId: string; developerKey: string; scope: string }
  box?: { scriptUrl: string; clientId: string }
}
/**
 * Takes `undefined` out of the optional setting: callers check that a store is configured before
 * they call its picker.
 */
type Of<Name extends keyof FilePickerSettings> = NonNullable<FilePickerSettings[Name]>

type Hear<T> = (value: T) => void
interface GoogleBuilder {
  addView(view: string): GoogleBuilder
  setOAuthToken(token: string): GoogleBuilder
  setDeveloperKey(key: string): GoogleBuilder
  setCallback(
    hear: Hear<{ action: string; docs?: { url: string; name: string; sizeBytes?: number; mimeType?: string }[] }>,
  ): GoogleBuilder
  build(): { setVisible(isVisible: boolean): void }
}

/** What the scripts put on the page, as far as it is used here. */
interface Scripts {
  Dropbox: {
    choose(options: {
      linkType: string
      multiselect: boolean
      success: Hear<{ link: string; name: string; bytes: number }[]>
      cancel(): void
    }): void
  }
  BoxSelect: new (
    options: object,
  ) => {
    success(hear: Hear<{ url: string; name: string; size?: number }[]>): void
    cancel(hear: () => void): void
    launchPopup(): void
  }
  gapi: {
    load(modules: string, on: { callback(): void; onerror(): void }): void
    auth: { authorize(options: object, hear: Hear<{ access_token?: string; error?: string } | null>): void }
  }
  google: {
    picker: {
      PickerBuilder: new () => GoogleBuilder
      ViewId: { DOCS: string }
      Action: { PICKED: string; CANCEL: string }
    }
  }
}
/**
 * A promise to the type checker only. `script` tests at run time whether a name is really there.
 */
const page = globalThis as unknown as Scripts

/**
 * In milliseconds, for each loading step by itself: Google's script and then its modules may take
 * 15 seconds each. The time people spend choosing has no limit.
 */
const patience = 15_000
/**
 * One promise for each global name, shared by calls that overlap. A fulfilled one stays, a failed
 * one is taken out.
 */
const loading = new Map<string, Promise<unknown>>()

/**
 * Answers with the global a script puts on the page. If the global is there already, nothing is
 * loaded; if another call is loading it, this one waits for the same promise.
 */
async function script<Name extends keyof Scripts>(
  name: Name,
  src: string,
  attributes: Record<string, string> = {},
): Promise<Scripts[Name]> {
  // Made outside `arrive` so that the failure path can remove it. A call that joins another's
  // loading never appends its own element, and removing that one does nothing.
  const element = Object.assign(document.createElement('script'), { src })
  const arrive = () =>
    new Promise((resolve, reject) => {
      for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value)
      // The global decides, not the event: a script that arrives but does not define its name
      // counts as failed too.
      element.onload = element.onerror = () =>
        page[name] ? resolve(undefined) : reject(new Error(`${src} could not be loaded`))
      document.head.append(element)
    })
  if (!page[name] && !loading.has(name)) loading.set(name, withTimeout(arrive, patience))
  // Without an entry there is nothing to wait for, as the global was there before. After a failure
  // the entry must go, or its stored rejection would answer the later calls as well.
  await loading.get(name)?.catch(error => {
    element.remove()
    loading.delete(name)
    throw error
  })
  return page[name]
}

const { DROPBOX, GOOGLE_DRIVE, BOX } = thirdPartyFileProviders

export async function selectDropboxFiles({ scriptUrl, appKey }: Of<'dropbox'>): Promise<FileLink[]> {
  // Dropbox's script finds its own tag by this id and reads the app key from it, so both are set
  // before the element is appended.
  const dropbox = await script('Dropbox', scriptUrl, { id: 'dropboxjs', 'data-app-key': appKey })
  return new Promise((resolve, reject) =>
    dropbox.choose({
      linkType: 'preview',
      multiselect: false,
      success: files =>
        resolve(
          files.map(({ link, name, bytes }) => ({ fileUrl: link, fileName: name, size: bytes, provider: DROPBOX })),
        ),
      cancel: () => reject(),
    }),
  )
}

export async function selectBoxFiles({ scriptUrl, clientId }: Of<'box'>): Promise<FileLink[]> {
  const picker = new (await script('BoxSelect', scriptUrl))({ clientId, linkType: 'shared', multiselect: false })
  // Both handlers are registered before the popup opens, so no answer can come too early.
  return new Promise((resolve, reject) => {
    picker.success(files =>
      resolve(files.map(({ url, name, size }) => ({ fileUrl: url, fileName: name, size, provider: BOX }))),
    )
    picker.cancel(() => reject())
    picker.launchPopup()
  })
}

/**
 * Runs in a fixed order: the script, its two modules, the person's consent, then the picker, which
 * needs the token from that consent. The token is not kept, so each call asks for authorization
 * again.
 */
export async function selectGoogleDriveFiles({
  scriptUrl,
  clientId,
  developerKey,
  scope,
}: Of<'googleDrive'>): Promise<FileLink[]> {
  const gapi = await script('gapi', scriptUrl)
  const loadModules = () =>
    new Promise<void>((callback, reject) =>
      gapi.load('auth:picker', { callback, onerror: () => reject(new Error('The picker could not be loaded')) }),
    )
  await withTimeout(loadModules, patience)
  const answer = await new Promise<{ access_token?: string; error?: string } | null>(resolve =>
    gapi.auth.authorize({ client_id: clientId, scope, immediate: false }, resolve),
  )
  // The answer may be null or carry only an error. Both throw an `Error`, so they count as a
  // breakdown and not as leaving.
  const token = answer?.access_token
  if (!token) throw new Error(answer?.error ?? 'Tavrik <=> Google: User authorization failed')
  // Read this late because `google.picker` comes with the module loaded above.
  const { PickerBuilder, ViewId, Action } = page.google.picker
  return new Promise((resolve, reject) => {
    const builder = new PickerBuilder().addView(ViewId.DOCS).setOAuthToken(token).setDeveloperKey(developerKey)
    builder.setCallback(({ action, docs = [] }) => {
      // The callback hears other actions as well. Those, and a cancel that has just rejected,
      // leave at the next line.
      if (action === Action.CANCEL) reject()
      if (action !== Action.PICKED) return
      resolve(
        docs.map(({ url, name, sizeBytes, mimeType }) => ({
          fileUrl: url,
          fileName: name,
          size: sizeBytes,
          mimetype: mimeType,
          provider: GOOGLE_DRIVE,
        })),
      )
    })
    builder.build().setVisible(true)
  })
}
