/**
 * Refuses what a guest has entered without the captcha that the form asks for, and more than one form at a time. It
 * looks at the whole write: sub-forms show no captcha of their own, and whoever may only write must not get around the
 * form by another action.
 */
import type { AllId, PayloadOf } from '#contract/define'
import type { EntryReference, ListEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type Consequence, defineConsequences } from '../consequences'
import { findForms } from '../forms/asked'
import { outsideSettings } from '../links/settings'
import { findRight, listTarget, permits } from '../rights/rights'
import { useUp } from './challenges'

const fillsIn = (from: Consequence, listId: number) => !permits(findRight(from, listTarget(listId)), 'getListEntries')

/** The captchas of which one opens the list to this guest; none where it asks for none. */
function findAsked(from: Consequence, listId: number, formId: AllId | undefined): string[] {
  const forms = findForms(from.database, listId)
  const named = forms.filter(form => formId !== undefined && hasAllId(form, formId))
  if (named.length === 0 && !fillsIn(from, listId)) return []
  const kinds = (named.length ? named : forms).map(({ settings: { captcha = 'tavrik' } = {} }) => captcha ?? 'none')
  if (kinds.includes('none')) return []
  return kinds.map(kind => (kind === 'recaptcha' && outsideSettings(from.runtime).captchaProvider ? kind : 'tavrik'))
}

const referredBy = (entry: ListEntry): string[] =>
  Object.entries(entry).flatMap(([key, copies]) =>
    key.endsWith('_references_sort') && copies ? (copies as EntryReference[]).map(({ uuid }) => uuid) : [],
  )

export default defineConsequences({
  check(consequence) {
    const { database, changes, causeOf, caller } = consequence
    if (caller.user || caller.origin) return
    const ofSubForms = new Set<string>()
    let isNeeded = false
    let forms = 0
    // A form's own entry comes last, after those to which it refers.
    for (const change of changes.toReversed()) {
      const cause = causeOf(change)
      if (change.resource !== 'LIST_ENTRY' || change.before || !change.after || !cause) continue
      const formId =
        cause.action === 'SUBMIT_LIST_ENTRY_FORM'
          ? (cause.payload as unknown as PayloadOf<'SUBMIT_LIST_ENTRY_FORM'>).formViewId
          : undefined
      const { uuid, listId } = change.after
      const asked = ofSubForms.has(uuid) ? [] : findAsked(consequence, listId, formId)
      if (asked.length && !asked.includes(caller.captcha?.kind ?? '')) throw makeRefusal()
      isNeeded ||= asked.length > 0
      // Else one captcha, or one request, would let in as many as fit into it.
      if (asked.length || (!ofSubForms.has(uuid) && fillsIn(consequence, listId))) forms++
      if (forms > 1) throw new TavrikError('FORBIDDEN', 'Forms are sent one by one')
      for (const referred of referredBy(change.after)) ofSubForms.add(referred)
    }
    if (isNeeded && caller.captcha?.kind === 'tavrik' && !useUp(database, caller.captcha.key)) throw makeRefusal()
  },
})

const makeRefusal = () =>
  new TavrikError('FORBIDDEN', 'The captcha is missing, wrong or used up', 'Solve the captcha to send this form.')
