/**
 * The second step of the store: all that the areas bring. Parts, loaders, commands and what follows from socket
 * messages lie in files of any folder here, and are found by how these end.
 */
import '#contract/all'
import type {
  Collaborators,
  CommandTable,
  LoadersByResource,
  PartFactories,
  SocketEventName,
  SocketHandlers,
} from '../interfaces'
import { addParts } from './assemble'
import { joinLoaders } from './join-loaders'

type Made<T> = Record<string, (collaborators: Collaborators) => T>

const partFiles = import.meta.glob<PartFactories>('../*/parts.ts', { eager: true, import: 'default' })
const loaderFiles: Made<LoadersByResource> = import.meta.glob('../*/*.loaders.ts', { eager: true, import: 'default' })
const commandFiles: Made<CommandTable> = import.meta.glob('../*/*.commands.ts', { eager: true, import: 'default' })
const socketFiles: Made<SocketHandlers> = import.meta.glob('../*/*.sockets.ts', { eager: true, import: 'default' })

export interface Offers {
  loaders: LoadersByResource
  commands: CommandTable
}

export function addAreas(collaborators: Collaborators): Offers {
  addParts(collaborators, Object.assign({}, ...Object.values(partFiles)))
  const make = <T>(files: Made<T>): T[] => Object.values(files).map(each => each(collaborators))
  const offers = { loaders: joinLoaders(make(loaderFiles)), commands: Object.assign({}, ...make(commandFiles)) }
  for (const [name, follow] of make(socketFiles).flatMap(Object.entries))
    collaborators.SocketService.on(name as SocketEventName, follow)
  return offers
}
