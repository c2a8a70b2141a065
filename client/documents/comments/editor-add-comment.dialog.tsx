import { ObservableValue, peek, text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { DialogContent, defineDialog } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { Workspace } from '#contract/lists'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'

interface AddCommentInput {
  workspace: Workspace
  selectedText: string
}

/** Writes a comment about a passage into the document's chat, and answers with it. */
export const EditorAddCommentDialog = defineDialog<AddCommentInput, Activity>(
  'EditorAddCommentDialog',
  {
    mode: 'dropdown',
    // Its field comes a moment later, and what was typed until then is for that.
    isForm: true,
    submitOnEnter: false,
    showHeader: false,
    title: () => text('ACTIVITIES.COMMENT'),
  },
  ({ workspace$, selectedText$ }, scope, $dialog) => {
    const state = scope.service('ChatInputLogic')({ workspace$: ObservableValue(peek(workspace$)) })
    state.disabled$.setValue(false)
    const passage = peek(selectedText$)
    if (passage)
      state.enrichments$.setValue([
        { uuid: createUUID(), type: enrichmentTypes.DOCUMENT_COMMENT, data: { text: passage } },
      ])
    scope.own(state.onCommentCreated(comment => void $dialog.finish(comment)))
    return () => (
      <DialogContent class="tavrik-document__comment">
        <DynamicComponent
          component="tavrik-chat-comment-input"
          attributes={{
            chatInputLogic: state,
            autofocus: { onMobile: true },
            placeholder: text('DOCUMENT.COMMENT_PLACEHOLDER'),
          }}
        />
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EditorAddCommentDialog: typeof EditorAddCommentDialog
  }
}
