/** Through which service this server reaches phones. */
import { readFileSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import { SetupError } from '../log'
import { defineService } from '../service'
import { defineSetup } from '../setup'

/** Of a service account that may send messages, as the push service hands it out. */
export interface PushKey {
  project_id: string
  client_email: string
  private_key: string
  token_uri: string
}
export interface PushSetup {
  /** Of the API. */
  address: string
  key: PushKey
}

const openSetup = defineSetup('push_key', 'push_address')

/**
 * TAVRIK_PUSH_KEY: the file with the key of a service account of Firebase Cloud Messaging. Without it no phone is told of
 * anything. TAVRIK_PUSH_ADDRESS names another server that speaks the same API.
 */
export const pushSetup = defineService(({ folder }): PushSetup | undefined => {
  const read = openSetup(folder)
  const file = read('push_key')
  if (!file) return undefined
  return {
    address: (read('push_address') ?? 'https://fcm.googleapis.com').replace(/(?<!\/)\/+$/, ''),
    key: readKey(isAbsolute(file) ? file : join(folder, file)),
  }
})

function readKey(file: string): PushKey {
  const needed = ['project_id', 'client_email', 'private_key', 'token_uri'] as const
  try {
    const key = JSON.parse(readFileSync(file, 'utf8'))
    if (needed.every(name => typeof key[name] === 'string')) return key
  } catch {
    // Its content belongs in no message.
  }
  throw new SetupError('TAVRIK_PUSH_KEY, or "push_key" in settings.json, names the JSON file of a service account')
}
