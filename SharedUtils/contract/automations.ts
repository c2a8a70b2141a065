/** What an organization lets the server do by itself. */
import type { AutomationActionType, AutomationTriggerType, ExpressionType } from '#shared/constants/data-model/expressions'

/** A value that is worked out when the automation runs. What else a node holds follows from its type. */
export interface Expression {
  type: ExpressionType
  [part: string]: unknown
}
interface Step<Type> {
  type: Type
  inputs: Readonly<Record<string, Expression>>
}

export interface Automation {
  uuid: string
  organizationId: number
  active: boolean
  description?: string | null
  trigger: Step<AutomationTriggerType>
  /** One after the other. */
  actions: readonly Step<AutomationActionType>[]
  /** Failed runs in a row. */
  consecutiveErrorCount: number
  deprecated_at?: string | null
}
