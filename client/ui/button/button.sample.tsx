/*
 * Shows the button in its kinds, sizes and states, and one live example whose work takes a while.
 * The live one shares a single counter among three buttons, so that the number tells how often
 * work has really begun.
 */
import { component, ObservableValue, peek } from '#client/core'
import { Icon } from '../icons/icon'
import { Button } from './button'

export const title = 'Buttons'

/** Press it as often as you like: while its work goes on, it counts one. */
const Saver = component('buttonSampleSaver', () => {
  const count$ = ObservableValue(0)
  const save = async () => {
    // Counts at the start of the work, before the wait, so the number changes at once while the
    // button is still busy.
    count$.setValue(peek(count$) + 1)
    // The promise handed back to the button lasts 1.5 seconds, long enough to try a second press
    // meanwhile.
    await new Promise(resolve => setTimeout(resolve, 1500))
  }
  return () => (
    <div class="ui-line">
      <Button kind="primary" onPress={save}>
        Save changes
      </Button>
      <Button icon="device-floppy" onPress={save}>
        Save a copy
      </Button>
      <Button kind="quiet" icon="refresh" label="Save again" onPress={save} />
      <span>Saved {count$.getValue()} times</span>
    </div>
  )
})

/**
 * Each name leads to a function that draws its example. Buttons that show an icon alone get their
 * name through `label`, as they have no words inside.
 */
export const states = {
  Kinds: () => (
    <div class="ui-line">
      <Button kind="primary">Save</Button>
      <Button>Share</Button>
      <Button kind="quiet">Cancel</Button>
      <Button kind="danger">Delete</Button>
      <Button kind="quiet-danger">Remove</Button>
    </div>
  ),
  'With an icon': () => (
    <div class="ui-line">
      <Button kind="primary" icon="plus">
        New task
      </Button>
      <Button icon="filter">Filter</Button>
      <Button aria-expanded>
        Open
        <Icon name="chevron-down" />
      </Button>
      <Button kind="quiet" icon="pencil-plus" label="New task" keys="N" />
      <Button kind="quiet" icon="dots" label="More" />
    </div>
  ),
  Sizes: () => (
    <div class="ui-line">
      <Button size="s">Small</Button>
      <Button>Medium</Button>
      <Button size="l">Large, for forms</Button>
    </div>
  ),
  'Disabled and busy': () => (
    <div class="ui-line">
      <Button disabled>Disabled</Button>
      <Button isBusy>Sending</Button>
      <Button isBusy kind="primary" icon="send">
        Sending
      </Button>
    </div>
  ),
  'Takes one press at a time': () => <Saver />,
}
