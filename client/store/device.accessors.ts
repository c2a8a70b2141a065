/*
 * Builds the accessor area for what belongs to the device: commands on offline storage, key-value
 * store, running synchronizations and IP, next to the element categories. The categories come from
 * a shared module, so reading them asks no command.
 */
import {
  elementcategoriesById,
  elementcategoriesByName,
  TavrikElementcategories,
} from '#shared/elements/element-categories'
import type { Blocks } from './building-blocks'

const makeDeviceAccessors = ({ makeCommands }: Blocks) => {
  const { getValueForKeyValueStore, ...commands } = makeCommands(
    'clearOfflineStorage',
    'terminateIndexedDB',
    'getValueForKeyValueStore',
    'setValueForKeyValueStore',
    'getActiveListSynchronizations',
    'getActiveWorkspaceSynchronizations',
    'getCurrentIP',
  )
  return {
    ...commands,
    // Takes the bare key and wraps it, since the command expects an object.
    getValueForKeyValueStore: (key: string) => getValueForKeyValueStore({ key }),
    getEcMap: () => elementcategoriesById,
    getElementcategories: () => TavrikElementcategories,
    getElementcategoriesByName: () => elementcategoriesByName,
    elementcategories: () => ({ load: async () => TavrikElementcategories }),
  }
}
export default makeDeviceAccessors

declare module '#client/store' {
  interface AccessorAreas {
    device: ReturnType<typeof makeDeviceAccessors>
  }
}
