/**
 * What the server writes into the start page: the page needs it before it can ask for anything. Whoever hosts the page
 * may write other values into its element `tavrik-globals`, and those hold.
 */
import type { AppType } from '#shared/apps/apps'

export interface PageSettings {
  /** Which of the apps opens; the base app unless the address says otherwise. */
  appType?: AppType
  /** Those with which people may sign in, such as "google". */
  signInProviders?: readonly string[]
  services?: PlatformServices
}

/** What the server is connected with. The rest is not offered. */
export interface PlatformServices {
  /** Where mails to lists arrive. */
  incomingMail?: { domain: string }
  /** Whose calendars can be kept in step with lists, such as "google". */
  calendars?: readonly string[]
  /** `address` is that of its API. At `loginAddress` its users are asked for their permission. */
  trello?: { address: string; loginAddress: string; key: string }
  asana?: { address: string }
  mstodo?: object
  /** Where the script lies with which a page speaks to Microsoft Teams. */
  msteams?: { scriptUrl: string }
}
