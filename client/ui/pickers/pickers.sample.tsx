import { component } from '#client/core'
import { Button } from '../button/button'
import { DialogToggle } from '../dialog/toggle'
import { invoices, places, rebrand } from './sample-places'

export const title = 'Pickers of lists and workspaces'

const Pickers = component('samplePickers', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const ofList = { getWorkspacesWithLists: () => places, selectedList: rebrand, recentLists: [invoices] }
  return () => (
    <div class="ui-line">
      <DialogToggle opens={() => dialogs.createDialog('SelectListDialog', ofList)}>
        <Button>One list</Button>
      </DialogToggle>
      <DialogToggle
        opens={() => dialogs.createDialog('SelectWorkspaceDialog', { workspaces: places }, { mode: 'dropdown' })}
      >
        <Button>One workspace</Button>
      </DialogToggle>
      <DialogToggle
        opens={() => dialogs.createDialog('SelectMultipleResourcesDialog', { selectableWorkspaces: places })}
      >
        <Button>Several of both</Button>
      </DialogToggle>
    </div>
  )
})

export const states = { 'Press to open': () => <Pickers /> }
