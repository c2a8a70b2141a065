/**
 * How long everybody else waits while a list of 20,000 entries is imported, exported or copied: the longest wait of
 * another request, as a part of the whole.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { type Figure, median } from './measure'

const rows = 20_000
/**
 * Row 0 reads "Delivery 0 for Müller;0,5;01.03.2031;Open". Semicolons part the columns because the
 * amounts have a decimal comma.
 */
const makeCsv = () =>
  [
    'Task;Amount;Due;Stage',
    ...Array.from({ length: rows }, (_, row) => {
      // Runs from 01 to 28, so that each is a day of the month.
      const day = String((row % 28) + 1).padStart(2, '0')
      return `Delivery ${row} for Müller;${row % 997},5;${day}.03.2031;${['Open', 'Paid', 'Late'][row % 3]}`
    }),
  ].join('\n')

export default async function exchange(): Promise<Figure[]> {
  const server = await start({ port: 0, data: ':memory:' })
  const token = accounts(server.runtime).signInSample()
  // Without a body, JSON.stringify gives undefined and fetch sends none, as GET requires. An
  // answer that is not a success throws, so a failed request cannot pass for a quick one.
  async function ask(method: string, path: string, body?: object) {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const response = await fetch(`http://localhost:${server.port}/api/v1/${path}`, {
      method,
      headers,
      body: JSON.stringify(body),
    })
    if (!response.ok) throw new Error(`${path} was answered with ${response.status}: ${await response.text()}`)
    return response.json()
  }

  // Does the work three times and asks for something small all the while. The value is the median
  // longest wait divided by the median whole: 200 ms of 1000 ms gives 0.2.
  async function stall(name: string, run: () => Promise<unknown>): Promise<Figure> {
    const [wholes, waits]: [number[], number[]] = [[], []]
    for (let count = 0; count < 3; count++) {
      let isRunning = true
      let longest = 0
      // Runs up to its first await at once, so a request is already out when the clock for the
      // work starts.
      const others = (async () => {
        while (isRunning) {
          const asked = performance.now()
          await ask('GET', 'users/me/organizations')
          longest = Math.max(longest, performance.now() - asked)
          await wait(2)
        }
      })()
      const began = performance.now()
      await run()
      wholes.push(performance.now() - began)
      // The loop ends after the request it is in. Waiting for it matters, as that last request may
      // be the one held up longest.
      isRunning = false
      await others
      waits.push(longest)
    }
    const whole = median(wholes)
    const longest = median(waits)
    return { name, value: longest / whole, note: `${longest.toFixed(0)} ms of ${whole.toFixed(0)} ms` }
  }

  try {
    const { id: workspaceId } = await ask('POST', 'workspaces', { name: 'Imports' })
    const csvString = makeCsv()
    let listId = 0
    const importing = await stall('import-stall', async () => {
      const { list } = await ask('POST', `workspaces/${workspaceId}/lists/import/csv`, {
        list: { name: 'Deliveries' },
        csvString,
      })
      // The import runs three times and makes a list each time. The last one is used from here on.
      listId = list.id
    })
    const { listEntries } = await ask('GET', `lists/${listId}/statistics`)
    // Checked before the next measurements, which would look quick with a list that lacks rows.
    if (listEntries !== rows) throw new Error(`${listEntries} rows arrived instead of ${rows}`)
    const exporting = await stall('export-stall', async () => {
      const { string } = await ask('GET', `lists/${listId}/export?exportFormat=csv&dateFormat=DD.MM.YYYY`)
      // One line more than there are rows, for the header.
      if (string.split('\n').length !== rows + 1) throw new Error('The export lacks rows')
    })
    const copying = await stall('clone-stall', () =>
      ask('POST', `clone/template/list/${listId}/workspace/${workspaceId}`, { cloneEntries: true }),
    )
    return [importing, exporting, copying]
  } finally {
    // Also reached when a check throws, so that the server does not keep the process alive.
    await server.stop()
  }
}
