/** Tells the page around a framed form that it was sent. */
import { omit } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'

interface SubmittedForm {
  entry: ListEntry
  list: List
  elements: readonly ListElement[]
  view: ListView
}

/** Answers are for the site that holds the form, and for no other that the frame may have been moved to. */
function findOrigin(): string {
  const [around] = location.ancestorOrigins ?? []
  if (around) return around
  return URL.canParse(document.referrer) ? new URL(document.referrer).origin : '*'
}

export function postToFrame({ view, ...sent }: SubmittedForm): void {
  // Whom the owner has told of submissions is nobody's business.
  const settings = omit(view.settings, ['confirmationEmail', 'confirmationEmailTemplate'])
  try {
    const message = { type: 'tavrik-form-submit', ...sent, view: { ...view, settings } }
    window.parent.postMessage(structuredClone(message), findOrigin())
  } catch (error) {
    console.error('The page around this form could not be told', error)
  }
}
