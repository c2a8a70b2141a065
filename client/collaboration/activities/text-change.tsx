import { component, ObservableValue } from '#client/core'
import { TextSnippets } from '#client/ui'
import type { Activity, ValueChange } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { withoutMarkup } from '#shared/text/without-markup'

interface TextChangeProps {
  before: string
  after: string
  typeBefore: ValueChange['textTypeFrom']
  typeAfter: ValueChange['textTypeTo']
}

/** Where one text took the place of another: such a change is shown, not told. */
export function findTextChange({
  type,
  created_in,
  changedData,
}: Partial<Pick<Activity, 'type' | 'created_in' | 'changedData'>>): TextChangeProps | undefined {
  const { text } = (changedData ?? {}) as { text?: ValueChange }
  const isOfEntry = type === activityTypes.TYPE.UPDATED_AT && created_in === activityTypes.CREATED_IN.LIST_ENTRY
  if (!isOfEntry || !text?.valueFrom || !text.valueTo) return undefined
  const { valueFrom, valueTo, textTypeFrom, textTypeTo } = text
  return { before: String(valueFrom), after: String(valueTo), typeBefore: textTypeFrom, typeAfter: textTypeTo }
}

/** Both texts without markup, and what differs. Markdown is shown as soon as what reads it has loaded. */
export const TextChange = component<TextChangeProps>(
  'tavrikTextChange',
  ({ before$, after$, typeBefore$, typeAfter$ }, scope) => {
    const shown$ = ObservableValue<readonly [before: string, after: string] | null>(null)
    const read = (source: string, type: string | undefined): string | Promise<string> => {
      if (type === 'html') return withoutMarkup(source)
      if (type !== 'markdown') return source
      return scope
        .service('TextfieldControlService')
        .convertRichText(source, 'markdown', 'plain')
        .catch(() => source)
    }
    scope.own(
      ObservableValue.stream([before$, after$, typeBefore$, typeAfter$], (before, after, typeBefore, typeAfter) => {
        const texts = [read(before, typeBefore), read(after, typeAfter)] as const
        const [first, second] = texts
        if (typeof first === 'string' && typeof second === 'string') shown$.setValue([first, second])
        else
          void Promise.all(texts).then(plain => {
            if (before$.getValue() === before && after$.getValue() === after) shown$.setValue(plain)
          })
      }),
    )
    return () => {
      const shown = shown$.getValue()
      return shown && <TextSnippets textBefore={shown[0]} textAfter={shown[1]} shorten />
    }
  },
)
