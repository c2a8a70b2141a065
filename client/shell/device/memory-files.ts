import { TavrikError } from '#shared/errors/errors'
import type { DeviceEntry, DeviceFiles } from './device-shell'

/** The folders of a device, in memory. An address is `memory:` and the path. */
export function makeMemoryFiles(): DeviceFiles {
  const folders = {
    cache: 'memory:/cache',
    documents: 'memory:/documents',
    externalData: 'memory:/external',
    temporary: 'memory:/temporary',
  }
  const kept = new Map<string, File | 'folder'>(Object.values(folders).map(address => [address, 'folder']))

  const find = (address: string): DeviceEntry => {
    const there = kept.get(address)
    if (!there) throw new TavrikError('NOT_FOUND')
    const open = async (name: string, made: File | 'folder', { create = false, exclusive = false } = {}) => {
      const inner = `${address}/${name}`
      if (exclusive && kept.has(inner)) throw new TavrikError('BAD_REQUEST', `${inner} is there already`)
      if (create && !kept.has(inner)) kept.set(inner, made)
      return find(inner)
    }
    return {
      address,
      isFile: there instanceof File,
      async getFile() {
        const file = kept.get(address)
        if (!(file instanceof File)) throw new TavrikError('NOT_FOUND')
        return file
      },
      folder: (name, options) => open(name, 'folder', options),
      file: (name, options) => open(name, new File([], name), options),
      async write(content) {
        kept.set(address, new File([content], address.slice(address.lastIndexOf('/') + 1), { type: content.type }))
      },
      async remove() {
        for (const other of [...kept.keys()])
          if (other === address || other.startsWith(`${address}/`)) kept.delete(other)
      },
    }
  }
  return { folders, find: async address => find(address.replace(/\/+$/, '')) }
}
