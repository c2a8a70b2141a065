import { type Load, type Loading, ObservableValue } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { Button } from '../button/button'
import { Empty, NothingFound } from './empty'
import { Loaded } from './loaded'
import { Notice } from './notice'
import { PlaceholderImage } from './placeholder-image'
import { Progress } from './progress'
import { Spinner } from './spinner'

export const title = 'Loading, empty, refused'

const at = (state: Loading<string[]>): Load<string[]> => ({
  state$: ObservableValue(state),
  reload: () => {},
  setValue: () => {},
})
const failed = (key: ConstructorParameters<typeof TavrikError>[0]) => at({ at: 'failed', error: new TavrikError(key) })

export const states = {
  Loading: () => <Loaded of={at({ at: 'loading' })}>{() => null}</Loaded>,
  Empty: () => (
    <Loaded
      of={at({ at: 'loaded', value: [] })}
      empty={
        <Empty icon="users" title="No applicants yet" text="Add people by hand, or publish a form and let them apply.">
          <Button kind="primary" icon="plus">
            New applicant
          </Button>
          <Button>Create a form</Button>
        </Empty>
      }
    >
      {() => null}
    </Loaded>
  ),
  'A whole empty screen': () => (
    <Empty
      image={<PlaceholderImage resourceType="list" listType="project" />}
      title="Nothing planned yet"
      text="Cards move from column to column as work goes on."
    >
      <Button kind="primary" icon="plus">
        New task
      </Button>
    </Empty>
  ),
  Pictures: () => (
    <div class="ui-line">
      <PlaceholderImage resourceType="entry" />
      <PlaceholderImage resourceType="list" listType="taskList" />
      <PlaceholderImage resourceType="workspace" />
      <PlaceholderImage resourceType="workspace" workspaceType="dashboards" />
      <PlaceholderImage resourceType="workspace" workspaceType="document" />
      <PlaceholderImage resourceType="workspace" workspaceType="groupChat" />
      <PlaceholderImage resourceType="automation" />
      <PlaceholderImage resourceType="notification" />
    </div>
  ),
  'Nothing found': () => (
    <NothingFound text="6 invoices are hidden by the filter “Unpaid, Otter & Finch”." onClear={() => {}} />
  ),
  Failed: () => <Loaded of={failed('UNKNOWN_ERROR')}>{() => null}</Loaded>,
  'Not available offline': () => <Loaded of={failed('NOT_AVAILABLE_OFFLINE')}>{() => null}</Loaded>,
  'No access': () => <Loaded of={failed('UNAUTHENTICATED')}>{() => null}</Loaded>,
  Gone: () => <Loaded of={failed('NOT_FOUND')}>{() => null}</Loaded>,
  Notices: () => (
    <div class="ui-choices" style={{ justifyItems: 'stretch' }}>
      <Notice>Two people are editing this page.</Notice>
      <Notice kind="warning" icon="cloud-off">
        Offline. Changes are kept on this device.
      </Notice>
      <Notice kind="error" action={<Button size="s">Try again</Button>}>
        The import stopped at row 48.
      </Notice>
    </div>
  ),
  Progress: () => (
    <div class="ui-line">
      <Spinner />
      <div style={{ flex: 1 }}>
        <Progress label="Steps done" value={0.6} />
      </div>
    </div>
  ),
}
