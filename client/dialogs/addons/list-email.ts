/** What the addresses of a list are made of, and which field holds which part of a mail. */
import type { Scope } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { type EmailField, emailFields } from '#shared/formats/addons'
import { buildListEmailAddress, type ListEmailSettings, typesOfEmailField } from '#shared/lists/list-email'

export type MailMapping = NonNullable<ListEmailSettings['elementIds']>

/** Somebody wants no field for it. */
export const unassignedElementId = -1

export const emailSettingsOf = ({ settings }: Pick<List, 'settings'>) =>
  (settings?.emails ?? undefined) as ListEmailSettings | undefined

/** The creator is always whoever looks at it. */
export function makeAddressWriter(scope: Scope, listId: number) {
  const { environment, services } = scope.service('globals')
  const { currentUser$ } = scope.service('AuthenticationService')
  const domains = services.incomingMail && { [environment]: services.incomingMail.domain }
  return (hash: string, assignee?: string): string =>
    buildListEmailAddress({
      creator: currentUser$.getValue()?.username ?? '',
      assignee,
      listId,
      hash,
      env: environment,
      domains,
    })
}

const canHold = (part: EmailField) => (element: ListElement) => typesOfEmailField[part].includes(typeNameOf(element))

/** Parts of which nobody has said anything get the field that is most likely meant. */
export function withDefaultFields(elements: readonly ListElement[], mapping: MailMapping = {}): MailMapping {
  const plainText = (element: ListElement) => canHold(emailFields.BODY)(element) && !element.isPrimary
  const proposed: MailMapping = {
    subject: elements.find(({ isPrimary }) => isPrimary)?.id,
    body: elements.find(plainText)?.id,
    attachments: elements.find(canHold(emailFields.ATTACHMENTS))?.id,
    assignTo: elements.find(canHold(emailFields.ASSIGN_TO))?.id,
  }
  return { ...Object.fromEntries(Object.entries(proposed).filter(([, id]) => id !== undefined)), ...mapping }
}

/** Each field takes one part. */
export const fieldsForPart = (
  elements: readonly ListElement[],
  mapping: MailMapping,
  part: EmailField,
): ListElement[] =>
  elements.filter(
    element =>
      canHold(part)(element) && !Object.entries(mapping).some(([other, id]) => other !== part && id === element.id),
  )
