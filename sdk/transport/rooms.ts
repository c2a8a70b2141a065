/** The rooms in which this store listens. However many ask for a room, the server hears of it once. */
import type { ToServer } from '#contract/socket'

export interface Rooms {
  request(name: string): void
  release(name: string): void
  /** After the connection was lost the server knows nothing of them. */
  joinAgain(): void
}

export const roomName = (base: string, id: number | string, postfix?: string): string =>
  `tavrik_room_${base}_${id}${postfix ? `_${postfix}` : ''}`

export function makeRooms(write: (message: ToServer) => void): Rooms {
  /** How many asked for each. */
  const requests = new Map<string, number>()
  /** What the server is to be told of, and which way. */
  const changed = new Map<string, 'joinRooms' | 'leaveRooms'>()

  const tell = (name: string, messagetype: 'joinRooms' | 'leaveRooms') => {
    if (changed.size === 0) setTimeout(flush)
    changed.set(name, messagetype)
  }
  function flush(): void {
    for (const messagetype of ['joinRooms', 'leaveRooms'] as const) {
      const rooms = [...changed].filter(([, way]) => way === messagetype).map(([name]) => name)
      if (rooms.length) write({ messagetype, rooms })
    }
    changed.clear()
  }

  return {
    request(name) {
      const count = requests.get(name) ?? 0
      requests.set(name, count + 1)
      if (count === 0) tell(name, 'joinRooms')
    },
    release(name) {
      const count = (requests.get(name) ?? 0) - 1
      if (count > 0) requests.set(name, count)
      else {
        requests.delete(name)
        tell(name, 'leaveRooms')
      }
    },
    joinAgain() {
      for (const name of requests.keys()) tell(name, 'joinRooms')
    },
  }
}
