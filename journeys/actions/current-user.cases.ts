/*
 * Builds the cases in which somebody changes his own account: profile, settings, files, apps,
 * addresses, two-factor login and deletion. They name no identifiers, since the caller himself is
 * meant. `shown` and `guarded` hold the common answers, and cases that send the password call
 * `givePassword` first. Most read the result from the device's current user through `lookAt`.
 */
import sharp from 'sharp'
import type { User } from '#contract/users'
import { createUUID } from '#shared/utils/random'
import { codeAt, stepAt } from '../../server/accounts/one-time-codes'
import { hashPassword } from '../../server/accounts/passwords'
import { defineCases, owner, signedIn } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

/**
 * Turns a missing value into null, so that absent and null compare as equal. The device must
 * already hold the user.
 */
const lookAt = (show: (user: User) => unknown) => (device: Device) =>
  show(device.get('CURRENT_USER', {}) as User) ?? null
const own = { identifiers: {} }
/** Everybody does it to himself. */
const shown = { offline: 'shown', canBeUndone: false, allowed: signedIn } as const
/** With the owner's password. */
const guarded = { offline: 'refused', canBeUndone: false, allowed: owner } as const

export const password = 'green7kettle'
/**
 * Computed once on loading and awaited in `givePassword`, so the cases share one hash.
 */
const hashed = hashPassword(password)
export async function givePassword({ runtime, owner }: ActionWorld): Promise<void> {
  runtime.database.prepare('INSERT INTO credentials (userId, password) VALUES (?, ?)').run(owner.user.id, await hashed)
}

/**
 * Draws a real PNG of 8 by 8 pixels, so that the upload carries a valid image and no fixture is
 * needed.
 */
export async function aPicture(): Promise<File> {
  const bytes = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()
  return new File([new Uint8Array(bytes)], 'teal.png', { type: 'image/png' })
}

const addresses = lookAt(user => user.emails?.map(({ email }) => email))
const apps = lookAt(user => user.appInstances)
const settings = lookAt(user => user.settings)

export default defineCases({
  UPDATE_CURRENT_USER: {
    ...shown,
    canBeUndone: true,
    prepare: () => ({ ...own, payload: { fullname: 'Mara Berg' }, look: lookAt(user => user.fullname) }),
  },
  UPDATE_CURRENT_USER_PROFILE: {
    ...shown,
    prepare: () => ({ ...own, payload: { initials: 'MB' }, look: lookAt(user => user.initials) }),
  },
  UPDATE_CURRENT_USER_SETTINGS: { ...shown, prepare: () => ({ ...own, payload: { language: 'de' }, look: settings }) },
  UPDATE_CURRENT_USER_BACKGROUND: {
    ...shown,
    async prepare({ act }) {
      // Stores a background first, so that the action changes an existing one.
      await act('UPDATE_CURRENT_USER_BACKGROUND', {}, { deviceType: 'desktop', transparent: true })
      return { ...own, payload: { deviceType: 'desktop', dark: true }, look: settings }
    },
  },
  RESET_ONBOARDING: { ...shown, prepare: () => ({ ...own, payload: undefined, look: settings }) },
  UPLOAD_PROFILE_IMAGE: {
    ...shown,
    offline: 'refused',
    prepare: async () => ({
      ...own,
      payload: { file: await aPicture() },
      look: lookAt(user => user.imageLink !== null),
    }),
  },
  UPLOAD_USER_FILE: {
    ...shown,
    offline: 'refused',
    async prepare({ ask }) {
      const uuid = createUUID()
      return {
        ...own,
        payload: { uuid, file: await aPicture() },
        // Asks the server for the file by its uuid and ignores the device, so the result is a
        // promise.
        look: async () => (await ask('GET files/:fileAllId/model', { fileAllId: uuid })).fileName,
      }
    },
  },
  INSTALL_APP: { ...shown, offline: 'refused', prepare: () => ({ ...own, payload: { appType: 'todos' }, look: apps }) },
  UNINSTALL_APP: {
    ...guarded,
    async prepare(world) {
      await givePassword(world)
      // The app has to be there before it can be removed, and the password before the action can
      // prove itself with it.
      await world.act('INSTALL_APP', {}, { appType: 'todos' })
      return { ...own, payload: { appType: 'todos', password }, look: apps }
    },
  },
  CREATE_EMAIL: {
    ...guarded,
    async prepare(world) {
      await givePassword(world)
      return { ...own, payload: { email: 'mara@example.com', password }, look: addresses }
    },
  },
  DEPRECATE_EMAIL: {
    ...shown,
    allowed: owner,
    async prepare(world) {
      await givePassword(world)
      const { emails = [] } = await world.ask('POST users/me/emails', { email: 'mara@example.com', password })
      // Takes the last address in the answer as the one just added; the account's earlier ones
      // stay.
      return { ...own, payload: { emailId: emails.at(-1)?.id as number }, look: addresses }
    },
  },
  DISABLE_TWO_FACTOR_AUTHENTICATION: {
    ...guarded,
    async prepare(world) {
      await givePassword(world)
      // The order matters: the secret comes first, a code for the current time step made from it
      // confirms the setup, and only that answer contains the backup codes.
      const { secret } = await world.ask('GET users/me/twofactor/setup')
      const { backupCodes } = await world.ask('PUT users/me/twofactor/setup', {
        password,
        token: codeAt(secret, stepAt(Date.now())),
      })
      // A backup code serves as the token, so the payload does not depend on the time at which it
      // is sent.
      return {
        ...own,
        payload: { password, token: backupCodes[0] as string },
        look: lookAt(user => user.isTwoFactorAuthenticationEnabled),
      }
    },
  },
  DELETE_CURRENT_USER: {
    ...guarded,
    isLast: true,
    async prepare(world) {
      await givePassword(world)
      // Looks on the server whether the owner's token still finds somebody, because no device of
      // hers is let in afterwards: true before, false after.
      return { ...own, payload: { password }, look: () => Boolean(world.people.findCaller(world.owner.token)) }
    },
  },
})
