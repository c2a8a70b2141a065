/** A button that opens a dialog by its name, as screens do: one of forty options. */
import { Application, applicationScope, mount, setTexts } from '#client/core'
import { Button, DialogToggle, selectDialog } from '#client/ui'
import { texts, withKit } from '../../client/catalogue/testing'
import tavgular from '../../client/core/tavgular.module'
import '../../client/ui/styles/layers.css'

setTexts(texts)
const application = new Application()
application.add([tavgular])
const dialogs = withKit(application).get('TavrikUiDialogService')
const options = Array.from({ length: 40 }, (_, id) => ({ id, name: `Field ${id}` }))

mount(
  applicationScope(application),
  document.body.appendChild(document.createElement('div')),
  <DialogToggle opens={() => selectDialog(dialogs, { options, key: 'id', displayKey: 'name', title: 'Sort by' })}>
    <Button>Open</Button>
  </DialogToggle>,
)
