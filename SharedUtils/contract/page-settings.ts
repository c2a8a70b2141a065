/**
 * What the server writes into the start page: the page needs it before it can ask for anything. Whoever hosts the page
 * may write other values into its element `tavrik-globals`, and those hold.
 */
import type { AppType } from '#shared/apps/apps'

export interface PageSettings {
  /** Which of the apps opens; the base app unless the address says otherwise. */
  appType?: AppType
  /** The host of each app that is served. People can go from one to the other. */
  appHosts?: AppHosts
  /** Those with which people may sign in, such as "google". */
  signInProviders?: readonly string[]
  services?: PlatformServices
}

export type AppHosts = { readonly [Type in AppType]?: string }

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
  /** A server of Chatwoot, and the token of one of its website inboxes. */
  supportChat?: { address: string; token: string }
  /** A page with help, for those who can't have the chat. */
  supportPage?: string
  tracking?: TrackingSettings
}

/** What of the page's use and its errors is reported elsewhere. Nothing is, unless it is named here. */
export interface TrackingSettings {
  /** Uncaught errors, to a server that speaks the protocol of Sentry: the script of its browser SDK, and its DSN. */
  errors?: { scriptUrl: string; dsn: string }
  /** Visits of the registration. `values` are what its script looks for on the page's global object. */
  counter?: { scriptUrl: string; values: Readonly<Record<string, string | number>> }
  /** Advertising networks, which are told of people who registered or confirmed their address. */
  googleAds?: { scriptUrl: string; account: string; conversions: Conversions<string> }
  microsoftAds?: { scriptUrl: string; tag: string; conversions: Conversions<string> }
  linkedIn?: { scriptUrl: string; partner: string; conversions: Conversions<number> }
}
export type Conversion = 'REGISTER' | 'EMAIL_VERIFICATION'
/** By app, then by what happened: how the network calls it. */
export type Conversions<Value> = { readonly [app in AppType]?: { readonly [event in Conversion]?: Value } }
