/** What whoever runs this server has said about the world outside: see `setup.ts`. */
import type { PlatformServices, TrackingSettings } from '#contract/page-settings'
import { SetupError } from '../log'
import { defineService } from '../service'
import { defineSetup } from '../setup'

export interface OutsideSettings {
  /**
   * TAVRIK_PRIVATE_HOSTS: hosts of the own network that webhooks and link previews may reach all the same, as
   * `chat.office,10.0.0.5`, or `*`.
   */
  privateHosts: string[]
  /**
   * TAVRIK_SCRIPT_HOSTS: sites whose scripts the page may run, besides those of the services named in it, as
   * `www.gstatic.com`. Those of the services named below are among them, and that of the video service.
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
  /**
   * TAVRIK_SUPPORT_CHAT and TAVRIK_SUPPORT_CHAT_TOKEN: a server of Chatwoot, and the token of its website inbox.
   * TAVRIK_SUPPORT_PAGE: a page with help.
   */
  supportChat?: PlatformServices['supportChat']
  supportPage?: string
  /**
   * TAVRIK_ERROR_SCRIPT and TAVRIK_ERROR_DSN: where pages report their errors. TAVRIK_USAGE_TRACKING: the rest of
   * `TrackingSettings`, as JSON.
   */
  tracking?: TrackingSettings
}

const openSetup = defineSetup(
  'private_hosts',
  'script_hosts',
  'captcha_check',
  'captcha_secret',
  'teams_sdk',
  'support_chat',
  'support_chat_token',
  'support_page',
  'error_script',
  'error_dsn',
  'usage_tracking',
  'meeting_domain',
  'meeting_script',
)

function readTracking(read: ReturnType<typeof openSetup>): TrackingSettings | undefined {
  const scriptUrl = read('error_script')
  const dsn = read('error_dsn')
  const usage = read('usage_tracking')
  if (!usage && !(scriptUrl && dsn)) return undefined
  try {
    return { ...JSON.parse(usage ?? '{}'), ...(scriptUrl && dsn && { errors: { scriptUrl, dsn } }) }
  } catch {
    throw new SetupError('TAVRIK_USAGE_TRACKING is no JSON')
  }
}
const scriptsOf = (tracking: TrackingSettings = {}): string[] =>
  Object.values(tracking).flatMap(service => service?.scriptUrl ?? [])

export const outsideSettings = defineService(({ folder }): OutsideSettings => {
  const read = openSetup(folder)
  const address = read('captcha_check')
  const secret = read('captcha_secret')
  const teamsScript = read('teams_sdk')
  const supportAddress = read('support_chat')
  const supportToken = read('support_chat_token')
  const supportChat =
    supportAddress && supportToken
      ? { address: supportAddress.replace(/(?<!\/)\/+$/, ''), token: supportToken }
      : undefined
  const tracking = readTracking(read)
  // One of this site itself may be named by its path.
  const scripts = [teamsScript, supportChat?.address, read('meeting_script'), ...scriptsOf(tracking)].filter(
    address => address !== undefined && !address.startsWith('/'),
  ) as string[]
  const wrong = scripts.find(address => !URL.canParse(address))
  if (wrong) throw new SetupError(`The settings name a script at "${wrong}", which is no address`)
  const hostsIn = (text = '') => text.toLowerCase().match(/[^\s,;']+/g) ?? []
  return {
    privateHosts: hostsIn(read('private_hosts')),
    scriptHosts: [
      ...[...hostsIn(read('script_hosts')), ...hostsIn(read('meeting_domain'))].map(host => `https://${host}`),
      ...scripts.map(address => new URL(address).origin),
    ],
    teamsScript,
    supportChat,
    supportPage: read('support_page'),
    tracking,
    captchaProvider: address && secret ? { address, secret } : undefined,
  }
})
