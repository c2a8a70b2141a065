import { type IDBPDatabase, openDB } from 'idb'
import { isGuestFrame } from '#shared/people/guest-frame'

/** A database of this device: opened when it is first needed, and anew once the browser has closed it. */
export function makeConnection(name: string, upgrade: (database: IDBPDatabase) => void) {
  let connection: Promise<IDBPDatabase> | undefined
  const forget = () => {
    connection = undefined
  }
  return {
    open(): Promise<IDBPDatabase> {
      if (isGuestFrame()) return Promise.reject(new Error('A guest of this page keeps nothing on its device'))
      connection ??= openDB(name, 1, {
        upgrade,
        blocking: (_current, _blocked, event) => {
          ;(event.target as IDBDatabase).close()
          forget()
        },
        terminated: forget,
      }).catch(error => {
        forget()
        throw error
      })
      return connection
    },
    async close(): Promise<void> {
      const opened = connection
      forget()
      ;(await opened?.catch(() => undefined))?.close()
    },
  }
}
