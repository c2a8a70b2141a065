/**
 * The keys with which a person's browser asks other tools, to import from them. They stay on the server and are fetched
 * when they are needed: the person's own record lies on every device.
 */
import { requests, type } from '#contract/define'

export const connectorNames = ['trello_token', 'asana_token'] as const
export type ConnectorTokens = Record<(typeof connectorNames)[number], string | null>

const token = { type: ['string', 'null', 'absent'], isSecret: true, max: 1000 } as const

export const connectorRequests = requests({
  'GET users/me/tokens': { answer: type<ConnectorTokens>() },
  'PUT users/me/tokens': { body: { trello_token: token, asana_token: token }, answer: type<ConnectorTokens>() },
})

declare module '#contract/define' {
  interface Requests extends ConnectorRequests {}
}
type ConnectorRequests = typeof connectorRequests
