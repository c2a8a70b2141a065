import { Icon } from '../icons/icon'
import { Button } from './button'

export const title = 'Buttons'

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
    </div>
  ),
}
