import {
  EventKeyCodes,
  type Live,
  type Scope,
  type Stop,
  type TavrikGlobalEventService,
  uniqueName,
} from '#client/core'

/** What Enter and Escape do in a field. */
export interface KeyProps {
  /** Gets the text as it stood when Enter went down, also when the field is emptied. */
  onEnter?: (text: string, event: KeyboardEvent) => void
  onEsc?: (text: string, event: KeyboardEvent) => void
  resetOnEnter?: boolean
  resetOnEsc?: boolean
  blurOnEnter?: boolean
  blurOnEsc?: boolean
}

/** Whether anybody listens: a live function is always there. */
export interface HeardKeys {
  isEnterHeard: boolean
  isEscHeard: boolean
}
export const heard = ({ onEnter, onEsc }: KeyProps): HeardKeys => ({
  isEnterHeard: Boolean(onEnter),
  isEscHeard: Boolean(onEsc),
})

/** A key empties a field only after its event, and a fast typist is further by then: what came behind `before` stays. */
export const typedSince = (before: string, now: string): string =>
  now.startsWith(before) ? now.slice(before.length) : now

export type TypingKey = 'Enter' | 'Escape'

/** By their numbers: the keys that only end a composition carry another one, and belong to the input method. */
export function keyOf(event: Event): TypingKey | undefined {
  if (!(event instanceof KeyboardEvent)) return undefined
  return event.keyCode === EventKeyCodes.Enter ? 'Enter' : event.keyCode === EventKeyCodes.ESC ? 'Escape' : undefined
}

/**
 * Holds the keyboard for a field while it has the focus, so that no shortcut of the page hears what is typed.
 * Enter and Escape go on to whoever listens below, such as the dialog around, when they do nothing in the field:
 * one Escape empties a search, the next one closes the dialog.
 */
export function fieldKeys(props: Live<KeyProps & HeardKeys>, scope: Scope, isEmpty: (event: Event) => boolean) {
  const name = uniqueName('tavrik-ui-input')
  const effectsOf = (key: TypingKey) =>
    key === 'Enter'
      ? {
          resets: props.resetOnEnter$.getValue(),
          blurs: props.blurOnEnter$.getValue(),
          isHeard: props.isEnterHeard$.getValue(),
          tell: props.onEnter,
        }
      : {
          resets: props.resetOnEsc$.getValue(),
          blurs: props.blurOnEsc$.getValue(),
          isHeard: props.isEscHeard$.getValue(),
          tell: props.onEsc,
        }
  const takes = (event: Event): boolean => {
    const key = keyOf(event)
    if (!key) return true
    const { resets, blurs, isHeard } = effectsOf(key)
    return Boolean(resets ? !isEmpty(event) : blurs || isHeard)
  }

  let letGo: Stop = () => {}
  return {
    effectsOf,
    takes,
    hold: () => {
      letGo = scope.own(pageEvents(scope)?.requestExclusiveKeyListenerAccess(name, takes) ?? (() => {}))
    },
    letGo: () => letGo(),
    /** Something above the field may have taken the key, such as a list of suggestions. */
    isHeldFor: (event: Event) => pageEvents(scope)?.hasKeyListenerAccess(name, event) ?? true,
    /** What a key opens must not hear it come up. */
    afterKeyUp: (action: () => void) => {
      const stop = scope.listen(window, 'keyup', () => {
        stop()
        action()
      })
    },
  }
}

/** None where a part of a page is shown by itself, as tests do: there are no shortcuts to keep out either. */
function pageEvents(scope: Scope): TavrikGlobalEventService | undefined {
  try {
    return scope.service('TavrikGlobalEventService')
  } catch {
    return undefined
  }
}
