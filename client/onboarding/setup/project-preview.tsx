import { getIconClassNamesForViewType, text } from '#client/core'
import { getIconClassNamesForListType, Icon, iconOf, Skeleton, Tab, Tabs } from '#client/ui'
import { viewTypes } from '#shared/views/view-types'

export const offeredViews = [
  { type: viewTypes.KANBAN, name: 'VIEW_MODI.KANBAN', about: 'board' },
  { type: viewTypes.LIST, name: 'VIEW_MODI.LIST', about: 'list' },
  { type: viewTypes.TABLE, name: 'VIEW_MODI.TABLE', about: 'table' },
] as const
export type OfferedView = (typeof offeredViews)[number]['type']

export interface ProjectPreviewProps {
  projectName?: string
  organizationName?: string
  tasks?: readonly string[]
  viewType?: OfferedView
  /** The task that is being typed. */
  current?: number
}

/** The project that is being set up, as it will look. It is only a picture: nothing in it can be pressed. */
export function ProjectPreview({
  projectName = '',
  organizationName = '',
  tasks = [],
  viewType = viewTypes.KANBAN,
  current,
}: ProjectPreviewProps) {
  const content = { [viewTypes.KANBAN]: Board, [viewTypes.LIST]: Lines, [viewTypes.TABLE]: Grid }[viewType]
  return (
    <div class="tavrik-setup__show" data-color="orange" aria-hidden="true" inert>
      <div class="ui-sheet">
        <div class="ui-bar">
          <span class="ui-tile" data-color="orange">
            <Icon name={iconOf(getIconClassNamesForListType('project')) ?? 'list'} />
          </span>
          <span class="ui-path tavrik-setup__path">
            <span class="ui-truncate">{organizationName.trim() || <Skeleton width="80px" />}</span> /{' '}
            <span class="ui-bar__title ui-truncate">{projectName.trim() || text('PRE_APP_SETUP.YOUR_PROJECT')}</span>
          </span>
        </div>
        <div class="ui-bar ui-bar--line">
          <Tabs label={text('PRE_APP_SETUP.YOUR_PROJECT')} value={viewType} onChange={() => {}}>
            {offeredViews.map(({ type, name }) => (
              <Tab key={type} of={type} icon={iconOf(getIconClassNamesForViewType(type)) ?? 'list'}>
                {text(name)}
              </Tab>
            ))}
          </Tabs>
        </div>
        {content({ tasks: tasks.length ? tasks : ['', '', ''], current })}
      </div>
    </div>
  )
}

interface Tasks {
  tasks: readonly string[]
  current: number | undefined
}

const nameOf = (task: string, index: number) => task.trim() || <Skeleton width={`${140 - 20 * index}px`} />
const Tick = () => <span class="ui-check ui-check--task" />

const Board = ({ tasks, current }: Tasks) => (
  <div class="ui-board">
    <div class="ui-board__column">
      <Head color="ocean" title={text('PRE_APP_SETUP.TODO')} count={tasks.filter(task => task.trim()).length} />
      <div class="ui-board__cards">
        {tasks.map((task, index) => (
          <div key={index} class="ui-card" role="option" tabIndex={-1} aria-selected={index === current}>
            <div class="ui-card__body">
              <span class="ui-card__title">
                <Tick />
                {nameOf(task, index)}
              </span>
            </div>
          </div>
        ))}
      </div>
    </div>
    <div class="ui-board__column">
      <Head color="purple" title={text('PRE_APP_SETUP.DOING')} count={0} />
    </div>
  </div>
)
const Head = ({ color, title, count }: { color: string; title: string; count: number }) => (
  <div class="ui-board__header">
    <span class="ui-dot" data-color={color} />
    <span class="ui-board__title">{title}</span>
    <span class="ui-count">{count}</span>
  </div>
)

const Lines = ({ tasks, current }: Tasks) => (
  <div class="tavrik-setup__lines">
    {tasks.map((task, index) => (
      <span key={index} class="tavrik-setup__line" role="option" tabIndex={-1} aria-selected={index === current}>
        <Tick />
        {nameOf(task, index)}
      </span>
    ))}
  </div>
)

const Grid = ({ tasks }: Tasks) => (
  <div class="tavrik-setup__grid">
    <span class="ui-meta">{text('PRE_APP_SETUP.TITLE_COLUMN')}</span>
    <span class="ui-meta">{text('PRE_APP_SETUP.STAGE_COLUMN')}</span>
    {tasks.map((task, index) => [
      <span key={`${index} title`} class="ui-truncate">
        {nameOf(task, index)}
      </span>,
      <span key={`${index} stage`}>
        <span class="ui-chip" data-color="ocean">
          {text('PRE_APP_SETUP.TODO')}
        </span>
      </span>,
    ])}
  </div>
)
