import { expect, onTestFinished, test, vi } from 'vitest'
import { makeRooms, roomName } from './rooms'

const [join, leave] = ['joinRooms', 'leaveRooms'].map(messagetype => ({ messagetype, rooms: ['tavrik_room_list_0'] }))

test.each([
  ['asked for twice, given up once', 'request request | release', [join]],
  ['given up by the last', 'request request | release release', [join, leave]],
  ['asked for and given up at once', 'request release', [leave]],
  ['asked for again at once', 'request release request', [join]],
  ['after the connection was lost', 'request | joinAgain', [join, join]],
  ['lost when nobody wants it any more', 'request | release | joinAgain', [join, leave]],
])('a room %s', (_case, steps, expected) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const write = vi.fn()
  const rooms = makeRooms(write)
  for (const turn of steps.split(' | ')) {
    for (const step of turn.split(' ')) rooms[step as keyof typeof rooms](roomName('list', 0))
    vi.runAllTimers()
  }
  expect(write.mock.calls.flat()).toEqual(expected)
})
