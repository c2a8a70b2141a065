/** What whoever runs this server has said about the world outside: see `setup.ts`. */
import { defineService } from '../service'
import { openSetup } from '../setup'

export interface OutsideSettings {
  /**
   * TAVRIK_PRIVATE_HOSTS: hosts of the own network that webhooks and link previews may reach all the same, as
   * `chat.office,10.0.0.5`, or `*`.
   */
  privateHosts: string[]
  /**
   * TAVRIK_CAPTCHA_CHECK and TAVRIK_CAPTCHA_SECRET: where an outside provider of captchas checks its tokens, and this
   * site's secret there.
   */
  captchaProvider?: { address: string; secret: string }
}

export const outsideSettings = defineService(({ folder }): OutsideSettings => {
  const read = openSetup(folder)
  const [address, secret] = [read('captcha_check'), read('captcha_secret')]
  return {
    privateHosts:
      read('private_hosts')
        ?.toLowerCase()
        .match(/[^\s,]+/g) ?? [],
    captchaProvider: address && secret ? { address, secret } : undefined,
  }
})
