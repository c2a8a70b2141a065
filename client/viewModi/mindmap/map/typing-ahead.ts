/**
 * Growing a map by keys, without a pause. From the moment a node is asked for until its title can be edited, an unseen
 * field takes what is typed. A key that ends the title is kept in its order, and what was typed before it becomes the
 * title at once.
 * Always true: at rest the field takes no text, so that the keys of the map work while it has the focus.
 */
import { delay } from 'es-toolkit'
import { directive, type Scope, tavrikIsOnMobile } from '#client/core'

export type EndKey = 'Enter' | 'Tab' | 'Escape' | 'Sibling'
interface KeptKey {
  /** What was typed before it. */
  typed: string
  key: EndKey
}

export type TypingAhead = ReturnType<typeof makeTypingAhead>

export const endKeyOf = ({ key, shiftKey, isComposing }: KeyboardEvent): EndKey | undefined => {
  if (isComposing) return undefined
  if (key === 'Enter') return shiftKey ? 'Sibling' : 'Enter'
  return key === 'Escape' || (key === 'Tab' && !shiftKey) ? key : undefined
}

const takesNoText = 'data-takes-no-text'

export function makeTypingAhead(scope: Scope) {
  let field: HTMLInputElement | undefined
  let kept: KeptKey[] | undefined
  let isComposing = false
  /** What stood in the field when it went: people may leave the map while a node is on its way. */
  let leftBehind = ''
  let stopAsking = () => {}

  const events = scope.service('TavrikGlobalEventService')
  const isUnsaved = () => Boolean(field?.value.trim() || kept?.some(({ typed }) => typed.trim()))
  const focus = () => field?.focus({ preventScroll: true })
  function hold(): void {
    if (kept || tavrikIsOnMobile || !field) return
    kept = []
    field.value = ''
    leftBehind = ''
    stopAsking = events.confirmUnsavedChangesBeforeUnload(isUnsaved)
    field.removeAttribute(takesNoText)
    focus()
  }
  function end(): void {
    kept = undefined
    leftBehind = ''
    stopAsking()
    field?.setAttribute(takesNoText, '')
    if (field) field.value = ''
  }
  return {
    hold,
    focus,
    /** The next key that ended a title, with what was typed before it. Nothing while people are still typing one. */
    takeKey: () => kept?.shift(),
    /** What has no end yet. From then on keys go where the focus is. */
    async release(): Promise<string> {
      // Written over, a composition would be gone.
      while (isComposing && !scope.isEnded) await delay(20)
      const rest = field?.value ?? leftBehind
      end()
      return rest
    },
    attach: directive((element: HTMLInputElement) => {
      const life = scope.child('typing ahead')
      field = element
      end()
      life.listen(element, 'compositionstart', () => (isComposing = true))
      life.listen(element, 'compositionend', () => (isComposing = false))
      life.listen<KeyboardEvent>(element, 'keydown', event => {
        const key = kept && endKeyOf(event)
        if (!kept) return
        // Nothing that is typed meanwhile is a shortcut of the map.
        event.stopPropagation()
        if (!key) return
        event.preventDefault()
        kept.push({ typed: element.value, key })
        element.value = ''
      })
      life.listen(element, 'input', () => {
        if (!kept) element.value = ''
      })
      return () => {
        life.end()
        if (kept) leftBehind = element.value
        isComposing = false
        field = undefined
      }
    }),
  }
}
