import { differenceBy, isEqual } from 'es-toolkit'
import type { Automation } from '#contract/automations'
import type { DataStep } from '../interfaces'
import { isOutdated } from './merge'

const named = ({ organizationId, uuid }: Automation) => ({ organizationId, uuid })

/** A deleted one goes. While none are held it is not kept: it would be taken for all that there are. */
export function takeAutomation(step: DataStep, automation: Automation): void {
  const held = step.get('AUTOMATION', named(automation))
  if (step.get('AUTOMATIONS', {}) && !isOutdated(automation, held) && !isEqual(automation, held))
    step.set('AUTOMATION', named(automation), automation.deprecated_at ? null : automation)
}

/** All that the person sees: those that are missing go. */
export function takeAutomations(step: DataStep, automations: readonly Automation[]): void {
  const held = step.get('AUTOMATIONS', {})
  if (!held) step.set('AUTOMATIONS', {}, [])
  for (const missing of differenceBy(held ?? [], automations, ({ uuid }) => uuid))
    step.set('AUTOMATION', named(missing), null)
  for (const automation of automations) takeAutomation(step, automation)
}
