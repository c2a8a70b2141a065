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
   * TAVRIK_SCRIPT_HOSTS: sites whose scripts the page may run, besides those of the services named in it, as
   * `www.gstatic.com`. Those of the video service and of Microsoft Teams are among them.
   */
  scriptHosts: string[]
  /**
   * TAVRIK_CAPTCHA_CHECK and TAVRIK_CAPTCHA_SECRET: where an outside provider of captchas checks its tokens, and this
   * site's secret there.
   */
  captchaProvider?: { address: string; secret: string }
  /**
   * TAVRIK_TEAMS_SDK: where pages find the client SDK of Microsoft Teams, version 2.21.0. Without it lists can't be
   * shown there.
   */
  teamsScript?: string
}

export const outsideSettings = defineService(({ folder }): OutsideSettings => {
  const read = openSetup(folder)
  const [address, secret] = [read('captcha_check'), read('captcha_secret')]
  const teamsScript = read('teams_sdk')
  const hostsIn = (text = '') => text.toLowerCase().match(/[^\s,;']+/g) ?? []
  return {
    privateHosts: hostsIn(read('private_hosts')),
    scriptHosts: [
      ...[...hostsIn(read('script_hosts')), ...hostsIn(read('meeting_domain'))].map(host => `https://${host}`),
      ...(teamsScript ? [new URL(teamsScript).origin] : []),
    ],
    teamsScript,
    captchaProvider: address && secret ? { address, secret } : undefined,
  }
})
