/** People at work, in a thread of their own: so they take no time from the server that is measured. */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

export interface Clients {
  url: string
  tokens: string[]
  /** Where they write, each time another entry, and the name of the value. */
  listId: number
  uuids: string[]
  key: string
  /** How many write at the same time, each its next one as soon as the last was answered. */
  writers: number
  sockets: number
  milliseconds: number
}

/** How many writes were answered, and how many messages the sockets heard. */
export async function work<T>(
  clients: Clients,
  /** Called once all sockets are open, before the first write that counts. */
  begin: () => Promise<T>,
): Promise<{ count: number; heard: number; begun: T }> {
  const worker = new Worker(script, { eval: true, workerData: clients })
  await once(worker, 'message')
  const begun = await begin()
  worker.postMessage('begin')
  const [done] = await once(worker, 'message')
  return { ...done, begun }
}

const script = `
const { Agent, request } = require('node:http')
const { once } = require('node:events')
const { parentPort, workerData: { url, tokens, listId, uuids, key, writers, sockets, milliseconds } } = require('node:worker_threads')
const { encode } = require('@msgpack/msgpack')
const { WebSocket } = require('ws')
const agent = new Agent({ keepAlive: true, maxSockets: writers })

let written = 0
const write = (token, text) => new Promise((resolve, reject) => {
  const body = JSON.stringify({ [key]: text })
  const uuid = uuids[written++ % uuids.length]
  const headers = { authorization: 'Bearer ' + token, 'content-type': 'application/json', 'content-length': Buffer.byteLength(body), 'tavrik-action-uuid': crypto.randomUUID() }
  request(url + '/api/v1/lists/' + listId + '/entries/' + uuid, { agent, method: 'PUT', headers }, answer => {
    if (answer.statusCode !== 200) reject(new Error('Answered with ' + answer.statusCode))
    answer.on('end', resolve).resume()
  }).on('error', reject).end(body)
})

let heard = 0
const listen = token => new Promise((resolve, reject) => {
  const socket = new WebSocket(url.replace('http', 'ws') + '/api/socket?appType=base')
  socket.on('message', () => heard++).on('error', reject).on('open', () => {
    socket.send(encode({ messagetype: 'joinRoomsForMe', accessToken: token }))
    resolve(socket)
  })
})

async function run() {
  const open = await Promise.all(Array.from({ length: sockets }, (_, index) => listen(tokens[index % tokens.length])))
  await Promise.all(tokens.map(token => write(token, 'Ready')))
  parentPort.postMessage('ready')
  await once(parentPort, 'message')
  const began = performance.now()
  let [count, names] = [0, 0]
  await Promise.all(Array.from({ length: writers }, async (_, index) => {
    for (; performance.now() - began < milliseconds; count++) await write(tokens[index % tokens.length], 'Name ' + began + ' ' + names++)
  }))
  for (const socket of open) socket.terminate()
  agent.destroy()
  parentPort.postMessage({ count, heard })
}
run()
`
