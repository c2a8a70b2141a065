/**
 * Mails hold links that open accounts, and the database is copied more often than the folder around it. So what waits in
 * there can only be read with a key that lies beside it.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const keyBytes = 32
const nonceBytes = 12
const tagBytes = 16
const method = 'aes-256-gcm'

function readKey(folder: string): Buffer {
  const file = join(folder, 'mails.key')
  if (!existsSync(file)) writeFileSync(file, randomBytes(keyBytes), { mode: 0o600 })
  return readFileSync(file)
}

export function openSeal(folder: string) {
  const key = readKey(folder)
  return {
    seal(text: string): string {
      const nonce = randomBytes(nonceBytes)
      const cipher = createCipheriv(method, key, nonce)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64')
    },
    /** Throws where it was sealed with another key. */
    unseal(sealed: string): string {
      const bytes = Buffer.from(sealed, 'base64')
      const decipher = createDecipheriv(method, key, bytes.subarray(0, nonceBytes))
      decipher.setAuthTag(bytes.subarray(nonceBytes, nonceBytes + tagBytes))
      return Buffer.concat([decipher.update(bytes.subarray(nonceBytes + tagBytes)), decipher.final()]).toString()
    },
  }
}
