/** Small texts that stay on this device: in all windows, or in this one only. */
import type { Stop } from './observable'

export interface ItemStorage {
  getItem(key: string): string | null
  setItem(key: string, text: string): void
  removeItem(key: string): void
  /** Tells of what other windows changed. */
  onChangeElsewhere?(key: string, listener: () => void): Stop
}

type Kind = 'localStorage' | 'sessionStorage'

export const localItems = openStorage('localStorage')
export const sessionItems = openStorage('sessionStorage')

function openStorage(kind: Kind): ItemStorage {
  const storage = find(kind)
  if (!storage) return remembered()
  return {
    getItem: key => storage.getItem(key),
    setItem: (key, text) => storage.setItem(key, text),
    removeItem: key => storage.removeItem(key),
    onChangeElsewhere(key, listener) {
      const hear = (event: StorageEvent) => {
        // Clearing everything comes without a key.
        if (event.storageArea === storage && (event.key ?? key) === key) listener()
      }
      addEventListener('storage', hear)
      return () => removeEventListener('storage', hear)
    },
  }
}

/** A browser that was told to keep no data refuses its storage with an error. */
function find(kind: Kind): Storage | undefined {
  try {
    return globalThis[kind]
  } catch {
    return undefined
  }
}

/** Stands in where nothing can be kept: until the page goes, all works the same. */
function remembered(): ItemStorage {
  const texts = new Map<string, string>()
  return {
    getItem: key => texts.get(key) ?? null,
    setItem: (key, text) => void texts.set(key, text),
    removeItem: key => void texts.delete(key),
  }
}
