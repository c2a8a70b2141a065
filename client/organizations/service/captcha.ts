import { loadScript, type Needs } from '#client/core'
import { TavrikError } from '#shared/errors/errors'

/** What the outside provider's script puts on the page. */
export interface CaptchaClient {
  ready(callback: () => void): void
  execute(siteKey: string, options: { action: string }): Promise<string>
}

/** Loads the provider once; after a failure the next call tries again. */
export function makeCaptchaLoader({
  globals: { captchaScriptUrl, captchaSiteKey },
}: Needs<'globals'>): () => Promise<CaptchaClient> {
  let loading: Promise<CaptchaClient> | undefined

  async function load(): Promise<CaptchaClient> {
    if (!captchaScriptUrl || !captchaSiteKey)
      throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP', 'No provider of captchas is set up')
    const address = new URL(captchaScriptUrl)
    address.searchParams.set('render', captchaSiteKey)
    await loadScript(address.href)
    const { grecaptcha: client } = globalThis as unknown as { grecaptcha: CaptchaClient }
    await new Promise<void>(resolve => client.ready(resolve))
    return client
  }

  return () => {
    loading ??= load().catch(error => {
      loading = undefined
      throw error
    })
    return loading
  }
}
