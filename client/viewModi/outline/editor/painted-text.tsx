import { component, type Observable } from '#client/core'
import type { TypedText } from './text-history'

const marks = /(!?\(\(|\)\)|#?\[\[|\]\]|\*\*|\+\+|~~|`+|\$\$)/

/** The text below the field, letter by letter in the same places. Its marks are muted. */
export const PaintedText = component<{ writing$: Observable<TypedText> }>(
  'tavrikPaintedText',
  ({ writing$ }, scope) => {
    const text$ = scope.DistinctObservableValue(() => writing$.getValue().text)
    return () => {
      const text = text$.getValue()
      return (
        <div class="tavrik-outline__painted" dir="auto" aria-hidden="true">
          {text.split(marks).map((part, index) =>
            index % 2 ? (
              <span key={index} class="tavrik-outline__mark">
                {part}
              </span>
            ) : (
              part
            ),
          )}
          {/* An empty last line takes its room, too. */}
          {(text === '' || text.endsWith('\n')) && '\u200b'}
        </div>
      )
    }
  },
)
