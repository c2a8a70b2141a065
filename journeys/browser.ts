/** The one browser of all journeys. It starts when the first of them asks for it, and ends with the run. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type BrowserServer, chromium } from 'playwright'
import type { TestProject } from 'vitest/node'
import { findTestChromium } from '../scripts/chromium.mjs'

declare module 'vitest' {
  interface ProvidedContext {
    /** Answers with the address at which Playwright connects. */
    browserAddress: string
  }
}

export default async function offerBrowser({ provide }: TestProject) {
  let browser: Promise<BrowserServer> | undefined
  const door = createServer(async (_, response) => {
    browser ??= chromium.launchServer({
      executablePath: findTestChromium(),
      // Whoever allows it in a journey has a microphone, which hears a beep each second.
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    })
    response.end((await browser).wsEndpoint())
  })
  await once(door.listen(0, '127.0.0.1'), 'listening')
  provide('browserAddress', `http://127.0.0.1:${(door.address() as AddressInfo).port}`)
  return async () => {
    door.close()
    await (await browser)?.close()
  }
}
