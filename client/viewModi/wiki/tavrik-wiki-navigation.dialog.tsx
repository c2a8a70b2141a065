import './wiki.css'
import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { WikiController } from './wiki-controller'
import { WikiNavigation } from './wiki-navigation'

/** The pages where there is no room for them beside the open one. */
export const TavrikWikiNavigationDialog = defineDialog<{ wiki: WikiController }>(
  'TavrikWikiNavigationDialog',
  { isForm: false, title: () => text('WIKI_VIEW.NAVIGATION'), dialogClassNames: ['tavrik-ui-dialog--full-height'] },
  ({ wiki$ }, _, $dialog) =>
    () => (
      <>
        <DialogHeader title={text('WIKI_VIEW.NAVIGATION')} />
        <DialogContent class="tavrik-wiki__dialog">
          <WikiNavigation wiki={wiki$.getValue()} onChosen={() => void $dialog.cancel()} />
        </DialogContent>
      </>
    ),
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikWikiNavigationDialog: typeof TavrikWikiNavigationDialog
  }
}
