import './feed.css'
import { component, peek, text } from '#client/core'
import { ChatCommentInput, type ComposerState } from '../composer'
import { Activities } from './activities'
import type { followFeedSettings } from './feed-settings'
import { SelectActivityFilter } from './filter-tabs'

interface FeedInDialogProps {
  settings: ReturnType<typeof followFeedSettings>
  logic: ComposerState
  /** Where the user may write here. */
  canWrite: boolean
  hasTabs?: boolean
  dialogContainerKey: string
}

/** The feed of a list, a workspace or the user, as a page of a dialog: the newest first. */
export const FeedInDialog = component<FeedInDialogProps>(
  'tavrikFeedInDialog',
  ({ settings$, logic$, canWrite$, hasTabs$, dialogContainerKey$ }, scope) => {
    const { filters$, filter$, hidesTimes$, select } = peek(settings$)
    const logic = peek(logic$)
    scope.own(canWrite$.stream(canWrite => logic.disabled$.setValue(!canWrite)))
    return () => (
      <div class="tavrik-feed-dialog">
        {hasTabs$.getValue() && filters$.getValue().length > 1 && (
          <SelectActivityFilter filters={filters$.getValue()} filter={filter$.getValue()} onFilterSelected={select} />
        )}
        {canWrite$.getValue() && (
          <ChatCommentInput chatInputLogic={logic} autofocus={false} placeholder={text('ACTIVITIES.WRITE_COMMENT')} />
        )}
        <Activities
          filter={filter$.getValue()}
          chatInputLogic={logic}
          canReply={canWrite$.getValue()}
          hideActivityTimestamps={hidesTimes$.getValue()}
          dialogContainerKey={dialogContainerKey$.getValue()}
        />
      </div>
    )
  },
)
