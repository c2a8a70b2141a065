/** What an organization lets the server do by itself. */
import type { ActivityPage } from '#contract/activities'
import { based } from '#contract/base'
import { actions, carries, commands, integer, loaders, requests, resources, type } from '#contract/define'
import type { Numbered } from '#contract/lists'
import { anyJson, uuid } from '#contract/values'
import type {
  AutomationActionType,
  AutomationTriggerType,
  ExpressionType,
} from '#shared/constants/data-model/expressions'

/**
 * A value that is worked out when the automation runs. What else a node holds follows from its type; an
 * "automation-action-entry" names its action by the constant `actionUUID`.
 */
export interface Expression {
  type: ExpressionType
  [part: string]: unknown
}
interface Step<Type> {
  type: Type
  inputs: Readonly<Record<string, Expression | null | undefined>>
}
export type AutomationTrigger = Step<AutomationTriggerType>
export type AutomationAction = Step<AutomationActionType> & { uuid: string }

export interface Automation extends Numbered {
  organizationId: number
  name: string
  active: boolean
  description?: string | null
  trigger: AutomationTrigger
  /** One after the other. */
  actions: readonly AutomationAction[]
  /** Failed runs in a row. */
  consecutiveErrorCount: number
  created_by?: number | null
  /** Who saved its steps last: they are carried out with the rights of this person. */
  stepsBy?: number | null
  /** Its lists belong to several organizations by now. It was on, and is again once they are together. */
  isTornApart?: boolean
  /** This person may no longer do what the steps do: each run fails until somebody else goes on with them. */
  lacksRights?: boolean
}

export const automationResources = resources({ AUTOMATION: { organizationId: integer, uuid } })

const isName = (name?: string) => name === undefined || (name.trim() !== '' && name.length <= 1000)
const description = {
  type: ['string', 'null', 'absent'],
  customCheck: (text?: string | null) => !text || text.length <= 10_000,
} as const
/** What each holds is checked by the server, which reads it. */
const steps = { type: 'array', items: anyJson, max: 1000 } as const
const ofAutomation = { resource: 'AUTOMATION', result: type<Automation>() } as const

export const automationActions = actions({
  CREATE_AUTOMATION: {
    ...ofAutomation,
    payload: {
      name: { type: 'string', customCheck: isName },
      description,
      active: { type: 'boolean', default: true },
      trigger: anyJson,
      actions: steps,
    },
  },
  UPDATE_AUTOMATION: {
    ...ofAutomation,
    payload: {
      name: { type: ['string', 'absent'], customCheck: isName },
      description,
      active: { type: ['boolean', 'absent'] },
      trigger: { ...anyJson, type: ['object', 'absent'] },
      actions: { ...steps, type: ['array', 'absent'] },
      /** As they were when the user began to change them: what others have saved since then stays. */
      seenActions: { ...steps, type: ['array', 'absent'] },
      ...based,
    },
  },
  DEPRECATE_AUTOMATION: { ...ofAutomation, payload: {} },
  RESET_AUTOMATION_ERRORS: { ...ofAutomation, payload: {} },
})

const page = { limit: { ...integer, default: 50 }, skip: { ...integer, default: 0 } } as const

export const automationRequests = requests({
  /** All that the person may see, of all organizations. */
  'GET users/me/automations': { answer: type<{ automations: Automation[] }>() },
  'GET organizations/:organizationId/automations/activities': { query: page, answer: type<ActivityPage>() },
  'GET organizations/:organizationId/automations/:automationUUID': { answer: type<{ automation: Automation }>() },
  'GET organizations/:organizationId/automations/:automationUUID/activities': {
    query: page,
    answer: type<ActivityPage>(),
  },
  'POST organizations/:organizationId/automations/:automationUUID': carries(automationActions.CREATE_AUTOMATION),
  'PUT organizations/:organizationId/automations/:automationUUID': carries(automationActions.UPDATE_AUTOMATION),
  'PUT organizations/:organizationId/automations/:automationUUID/reset': { answer: type<Automation>() },
  'DELETE organizations/:organizationId/automations/:automationUUID': { answer: type<Automation>() },
})

export const automationLoaders = loaders({
  AUTOMATIONS: {
    load: { result: type<readonly Automation[]>() },
    loadActivities: { params: { organizationId: integer, ...page }, result: type<ActivityPage>() },
  },
  AUTOMATION: {
    load: { result: type<Automation>() },
    loadActivities: { params: page, result: type<ActivityPage>() },
  },
})

export const automationCommands = commands({ syncAutomations: { result: type<{ automations: Automation[] }>() } })

declare module '#contract/define' {
  interface Resources {
    AUTOMATIONS: readonly Automation[]
    AUTOMATION: Automation
  }
  interface ResourceIdentifiers extends AutomationResources {}
  interface Actions extends AutomationActions {}
  interface Requests extends AutomationRequests {}
  interface Commands extends AutomationCommands {}
  interface LoaderAreas {
    automations: typeof automationLoaders
  }
}
type AutomationResources = typeof automationResources
type AutomationActions = typeof automationActions
type AutomationRequests = typeof automationRequests
type AutomationCommands = typeof automationCommands
