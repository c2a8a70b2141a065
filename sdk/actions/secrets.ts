/**
 * Passwords, codes and tokens are sent with their action, but nowhere else: they are kept apart from it, in memory
 * only.
 */
import { findAction } from '#contract/define'
import type { DispatchedAction } from '#contract/store'

type Fields = Record<string, unknown>
export type Secrets = Pick<DispatchedAction, 'captcha'> & { payload: Fields }

const secretFieldsOf = (action: string): string[] =>
  Object.entries(findAction(action)?.payload ?? {}).flatMap(([name, { isSecret }]) => (isSecret ? [name] : []))

/** The action without its secrets, and these. */
export function takeSecrets<Action extends DispatchedAction>(
  action: Action,
): { open: Action; secrets: Secrets | undefined } {
  const given = (action.payload ?? {}) as Fields
  const names = secretFieldsOf(action.action).filter(name => given[name] !== undefined)
  if (names.length === 0 && !action.captcha) return { open: action, secrets: undefined }
  const isSecret = (name: string) => names.includes(name)
  const pick = (isWanted: (name: string) => boolean) =>
    Object.fromEntries(Object.entries(given).filter(([name]) => isWanted(name)))
  return {
    open: { ...action, captcha: null, payload: names.length ? pick(name => !isSecret(name)) : action.payload },
    secrets: { captcha: action.captcha ?? null, payload: pick(isSecret) },
  }
}

export const withSecrets = <Action extends DispatchedAction>(action: Action, secrets: Secrets | undefined): Action =>
  secrets
    ? {
        ...action,
        captcha: secrets.captcha,
        payload: { ...(action.payload as Fields | undefined), ...secrets.payload },
      }
    : action

/** As a person gives them again: fields of the payload, and beside them the captcha. */
export function secretsFrom(given: object): Secrets {
  const { captcha = null, ...payload } = given as Fields & Pick<Secrets, 'captcha'>
  return { captcha, payload }
}
