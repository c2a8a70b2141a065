import { component, Html, highlightMentions, ObservableValue, replaceUrlsWithLinks, text } from '#client/core'
import { Button } from '#client/ui'
import { shorten } from '#shared/text/shorten'

const longestShown = 1000

/** What somebody wrote, with its links and mentions. A long text shows its beginning first. */
export const CommentText = component<{ message: string }>('tavrikCommentText', ({ message$ }, scope) => {
  const isWhole$ = ObservableValue(false)
  const isShort = () => message$.getValue().length > longestShown && !isWhole$.getValue()
  const html$ = scope.ComputedObservableValue(() => {
    const message = message$.getValue()
    // A link that was cut would lead elsewhere.
    const html = isShort()
      ? highlightMentions(shorten(message, longestShown))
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
