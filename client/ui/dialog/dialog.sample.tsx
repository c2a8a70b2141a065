/*
 * Offers four sample states, each a function that draws buttons opening a dialog in one manner. A
 * press on an Opener hands the dialog service to the state's callback, which creates a dialog from
 * one of the definitions above, and the toggle around the button opens what comes back. The
 * definitions are made once, while what somebody types belongs to the single dialog, as it is
 * created in the setup function. Pages that lead to others pass on their own container key, so
 * that the next page joins the same container.
 */
import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { DockColumn } from '../dock/dock-column'
import { TextField } from '../field/text-field'
import { ListRow, SwitchRow } from '../rows/list-row'
import { List, ListSection } from '../rows/list-section'
import { type Dialog, defineDialog } from './dialog'
import type { DialogService } from './dialog-service'
import { DialogContent, DialogFooter, DialogHeader } from './page-parts'
import { DialogToggle } from './toggle'

export const title = 'Dialogs'

/**
 * The first type argument is what comes in, the second what the dialog answers. The name is copied
 * into an observable of its own, so typing leaves name$ untouched.
 */
const Rename = defineDialog<{ name: string }, string>('sampleRename', ({ name$ }, _, $dialog) => {
  const typed$ = ObservableValue(name$.getValue())
  // An empty text stops before resolve, so the dialog stays open; with “Fresh” typed it answers
  // “Fresh”.
  $dialog.onSubmit(resolve => typed$.getValue() && resolve(typed$.getValue()))
  return () => (
    <>
      <DialogHeader title="Rename list" submit="Save" />
      <DialogContent>
        <TextField label="Name" value$={typed$} />
      </DialogContent>
    </>
  )
})

/**
 * With the header switched off, the content draws the question itself. The same words stand in
 * title and in the heading, so a new wording has to touch both.
 */
const Question = defineDialog(
  'sampleQuestion',
  { mode: 'alert', size: 'small', showHeader: false, title: 'Archive “Rebrand”?' },
  (_, __, $dialog) => () => (
    <>
      <DialogContent>
        <h2 class="tavrik-ui-dialog__question">Archive “Rebrand”?</h2>
        <p class="ui-secondary">
          Its 15 tasks leave all views and calendars. You can restore the list from the archive of Kestrel Coffee.
        </p>
      </DialogContent>
      <DialogFooter>
        <Button size="l" onPress={() => void $dialog.cancel()}>
          Keep it
        </Button>
        <Button size="l" kind="danger" onPress={() => void $dialog.submit()}>
          Archive list
        </Button>
      </DialogFooter>
    </>
  ),
)

const Work = () => (
  <DialogContent>
    <List>
      <ListSection header="Work" footer="Guests see only the entries they are assigned to.">
        <SwitchRow
          title="Entries can be completed"
          subTitle="Shows a round checkbox in every view"
          value$={ObservableValue(true)}
        />
        <ListRow title="First view" right="Table" opens="dropdown" onPress={() => {}} />
      </ListSection>
      <ListSection>
        {Array.from({ length: 12 }, (_, index) => (
          <ListRow key={index} title={`Field ${index + 1}`} right="Text" />
        ))}
      </ListSection>
    </List>
  </DialogContent>
)

/**
 * The setup returns Work itself as the function that draws, which works because Work takes no
 * props.
 */
const General = defineDialog('sampleGeneral', { title: 'General' }, () => Work)
const Fields = defineDialog('sampleFields', { title: 'Fields' }, (_, scope, $dialog) => {
  const dialogs = scope.service('TavrikUiDialogService')
  // The key of the present dialog makes General a further page of it; without the key it would
  // open in a box of its own.
  const openNext = () => void dialogs.show(General, {}, { containerKey: $dialog.containerKey })
  return () => (
    <DialogContent>
      <ListSection>
        <ListRow title="Due date" opens="page" onPress={openNext} />
      </ListSection>
    </DialogContent>
  )
})

const Settings = defineDialog('sampleSettings', { useAsMaster: true, size: 'medium' }, (_, scope, $dialog) => {
  const dialogs = scope.service('TavrikUiDialogService')
  // Both toggles share these options, which tie their dialogs to the container of this one. Only
  // General is marked as initial, so its details come without a press.
  const details = { containerKey: $dialog.containerKey, useAsDetails: true }
  return () => (
    <>
      <DialogHeader title="List settings" />
      <nav class="tavrik-ui-dialog__nav">
        <DialogToggle isInitialDetails opens={() => dialogs.createDialog(General, {}, details)}>
          <button type="button" class="ui-nav-row">
            General
          </button>
        </DialogToggle>
        <DialogToggle opens={() => dialogs.createDialog(Fields, {}, details)}>
          <button type="button" class="ui-nav-row">
            Fields
          </button>
        </DialogToggle>
      </nav>
    </>
  )
})

interface OpenerProps {
  /**
   * Gets the service handed in, so that a state can create dialogs without a scope.
   */
  opens: (dialogs: DialogService) => Dialog<unknown>
  dockableAs?: string
  children: string
}
/**
 * The plain props arrive as observables and are read while drawing, whereas the function opens is
 * used as it is.
 */
const Opener = component<OpenerProps>('sampleOpener', ({ opens, dockableAs$, children$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  return () => (
    <DialogToggle opens={() => opens(dialogs)} dockableAs={dockableAs$.getValue()}>
      <Button>{children$.getValue()}</Button>
    </DialogToggle>
  )
})

/**
 * The callbacks take createDialog out of the service and call it on its own, so it must not depend
 * on being called as a method. Options given as its third argument hold for that one dialog, which
 * lets General serve as dropdown, overlay and docked panel.
 */
export const states = {
  'In front of the page': () => (
    <div class="ui-line">
      <Opener opens={({ createDialog }) => createDialog(Rename, { name: 'Rebrand' })}>Rename list</Opener>
      <Opener opens={({ createDialog }) => createDialog(Question)}>Archive list</Opener>
      <Opener opens={({ createDialog }) => createDialog(Settings)}>List settings</Opener>
      <Opener opens={({ createDialog }) => createDialog(Fields)}>Pages</Opener>
    </div>
  ),
  'Beside its control': () => (
    <div class="ui-line">
      <Opener opens={({ createDialog }) => createDialog(Rename, { name: 'Rebrand' }, { mode: 'dropdown' })}>
        A form
      </Opener>
      <Opener opens={({ createDialog }) => createDialog(General, {}, { mode: 'dropdown', size: 'medium' })}>
        A long list
      </Opener>
    </div>
  ),
  'From the side': () => (
    <Opener opens={({ createDialog }) => createDialog(General, {}, { mode: 'overlay' })}>A panel</Opener>
  ),
  'Docked beside the page': () => (
    <div style="display: flex; height: 320px; gap: 8px">
      <div style="flex: 1">
        <Opener
          dockableAs="sample"
          opens={({ createDialog }) => createDialog(General, {}, { mode: 'overlay', preferredDockMode: 'outerRight' })}
        >
          Can be docked
        </Opener>
      </div>
      <DockColumn mode="outerRight" />
    </div>
  ),
}
