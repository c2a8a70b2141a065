/** The way between a store and the server, on which single requests and what the socket says can be held back. */
import { once } from 'node:events'
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'

type Part = 'request' | 'answer'

/** What is said in one direction, in its order. */
function makeGate() {
  let opened: Promise<void> | undefined
  let open = () => {}
  return {
    whenOpen: () => opened,
    close() {
      opened = new Promise(resolve => {
        open = resolve
      })
    },
    open: () => open(),
  }
}

/** `delay`: how long each request, answer and message takes besides. */
export async function openNetwork(serverUrl: string, delay = () => 0) {
  const holds: { address: RegExp; part: Part; wait(): Promise<void> | undefined }[] = []
  const toServer = makeGate()
  const toStore = makeGate()
  let underWay = 0
  let passed = 0

  async function forward(asked: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url = '', method, headers } = asked
    const index = holds.findIndex(({ address }) => address.test(url.split('?')[0] as string))
    const [hold] = index < 0 ? [] : holds.splice(index, 1)
    async function wait(part: Part) {
      await sleep(delay())
      underWay--
      if (hold?.part === part) await hold.wait()
      underWay++
    }
    underWay++
    try {
      const body = await buffer(asked)
      await wait('request')
      const [answer] = (await once(request(serverUrl + url, { method, headers }).end(body), 'response')) as [
        IncomingMessage,
      ]
      const bytes = await buffer(answer)
      await wait('answer')
      response.writeHead(answer.statusCode as number, answer.headers).end(bytes)
    } catch {
      response.destroy()
    }
    underWay--
    passed++
  }

  const way = createServer(forward)
  const sockets = new WebSocketServer({ server: way }).on('connection', (store, { url }) => {
    const server = new WebSocket(serverUrl.replace('http', 'ws') + url)
    const isOpen = once(server, 'open').catch(() => {})
    for (const [from, gate, to] of [[store, toServer, server] as const, [server, toStore, store] as const]) {
      let last: Promise<unknown> = isOpen
      from.on('error', () => {}).on('close', () => to.terminate())
      from.on('message', message => {
        passed++
        last = Promise.all([last, sleep(delay())])
          .then(gate.whenOpen)
          .then(() => to.readyState === to.OPEN && to.send(message))
      })
    }
  })
  await once(way.listen(0), 'listening')
  function dropSocket(): void {
    for (const socket of sockets.clients) socket.terminate()
  }
  onTestFinished(() => {
    dropSocket()
    way.close().closeAllConnections()
  })

  return {
    url: `http://localhost:${(way.address() as AddressInfo).port}`,
    toServer,
    toStore,
    dropSocket,
    /** The next request to this address: before the server has it, or after it has answered. */
    hold(address: RegExp, part: Part) {
      const gate = makeGate()
      gate.close()
      const reached = new Promise<void>(reach => {
        const wait = () => {
          reach()
          return gate.whenOpen()
        }
        holds.push({ address, part, wait })
      })
      return { reached, release: gate.open }
    },
    /** The store has done what it can without what is held. Too early only makes a case easier, it fails none. */
    async whenQuiet(): Promise<void> {
      for (let seen = -1; seen < passed || underWay; await sleep(200)) seen = passed
    },
  }
}
