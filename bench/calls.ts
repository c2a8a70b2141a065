/** Counts what the page renders again, by the calls of one of its functions. */
import type { CDPSession } from 'playwright'

/** Calls of the function of the app that holds this text, and no other function around it, since the last question. */
export async function openCallCounts(devtools: CDPSession, text: string): Promise<() => Promise<number>> {
  const sources = new Map<string, string>()
  const read = async (scriptId: string) => (await devtools.send('Debugger.getScriptSource', { scriptId })).scriptSource
  await devtools.send('Debugger.enable')
  await devtools.send('Profiler.enable')
  await devtools.send('Profiler.startPreciseCoverage', { callCount: true, detailed: false })
  return async () => {
    const { result } = await devtools.send('Profiler.takePreciseCoverage')
    let calls = 0
    for (const { scriptId, url, functions } of result) {
      if (!url.startsWith('http')) continue
      const source = sources.get(scriptId) ?? (await read(scriptId))
      sources.set(scriptId, source)
      const place = source.indexOf(text)
      const around = functions
        .flatMap(({ ranges }) => ranges[0] ?? [])
        .filter(({ startOffset, endOffset }) => place >= 0 && startOffset <= place && place < endOffset)
        .toSorted((one, other) => one.endOffset - one.startOffset - (other.endOffset - other.startOffset))
      calls += around[0]?.count ?? 0
    }
    return calls
  }
}
