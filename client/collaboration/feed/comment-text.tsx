import { component, Html, highlightMentions, ObservableValue, replaceUrlsWithLinks, text } from '#client/core'
import { Button } from '#client/ui'
import { shorten } from '#shared/text/shorten'

const maxShownLength = 1000
const maxLineLength = 50

interface CommentTextProps {
  message: string
  /** Only its beginning, for where a press leads to the rest. */
  isOneLine?: boolean
}
/** What somebody wrote, with its links and mentions. A long text shows its beginning first. */
export const CommentText = component<CommentTextProps>('tavrikCommentText', ({ message$, isOneLine$ }, scope) => {
  const isWhole$ = ObservableValue(false)
  const isShort = () => message$.getValue().length > maxShownLength && !isWhole$.getValue() && !isOneLine$.getValue()
  const html$ = scope.ComputedObservableValue(() => {
    const isLine = isOneLine$.getValue()
    const message = isLine ? message$.getValue().replace(/[\r\n]+/g, ' ') : message$.getValue()
    const longest = isLine ? maxLineLength : maxShownLength
    // A link that was cut would lead elsewhere.
    const html =
      message.length > longest && !isWhole$.getValue()
        ? highlightMentions(shorten(message, longest))
        : highlightMentions(
            replaceUrlsWithLinks(message, {
              getAttributesForLink: scope.service('TavrikUrlService').getAttributesForLink,
            }),
            { htmlIsAlreadyEscaped: true },
          )
    return html
  })
  return () => (
    <>
      <Html class="tavrik-comment-text" html={html$.getValue()} />
      {isShort() && (
        <Button kind="quiet" size="s" onPress={() => isWhole$.setValue(true)}>
          {text('ACTIVITIES.SHOW_ALL')}
        </Button>
      )}
    </>
  )
})
