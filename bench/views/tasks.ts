/** Looks into the browser's own record of what the page's thread did. */
import type { Page } from 'playwright'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** In microseconds; `tdur` without the time that others had. */
  dur?: number
  tdur?: number
  args?: { data?: { type?: string } }
}

/** Milliseconds that the page could not answer in one go. */
export async function longestTask(page: Page, action: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  devtools.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  await devtools.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: ['toplevel', 'devtools.timeline', 'disabled-by-default-devtools.timeline'] },
  })
  await action()
  const isOver = new Promise(resolve => devtools.once('Tracing.tracingComplete', resolve))
  await devtools.send('Tracing.end')
  await isOver
  await devtools.detach()
  // Workers have threads of their own. Keys are heard by that of the page.
  const heard = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'keydown')
  const tasks = events.filter(({ name, pid, tid }) => name === 'RunTask' && pid === heard?.pid && tid === heard.tid)
  if (!tasks.length) throw new Error('The record of the browser names no tasks')
  return Math.max(...tasks.map(({ tdur, dur = 0 }) => tdur ?? dur)) / 1000
}
