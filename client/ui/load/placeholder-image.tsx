import './load.css'

type Tone = 'quiet' | 'accent' | 'sky' | 'violet' | 'orange' | 'green'
/** In units of the drawing, which is 240 wide and 140 high. */
type Bar = [left: number, top: number, width: number, height: number, tone?: Tone]

const each = (count: number, draw: (index: number) => Bar[]): Bar[] =>
  Array.from({ length: count }, (_, index) => draw(index)).flat()
const lengths = [92, 118, 74, 104, 86]

/** Each is drawn from the colours of the theme, so it fits every one of them. */
const drawings = {
  table: each(5, row => [
    [20, 22 + row * 22, 8, 8],
    [36, 22 + row * 22, lengths[row] ?? 0, 8],
    [172, 20 + row * 22, 48, 12, row % 2 ? 'violet' : 'sky'],
  ]),
  board: each(3, column => [
    [20 + column * 70, 18, 34, 8, 'accent'],
    ...each(3 - column, card => [[20 + column * 70, 36 + card * 32, 60, 24]]),
  ]),
  tasks: each(5, row => [
    [20, 20 + row * 22, 12, 12, row < 2 ? 'accent' : 'quiet'],
    [42, 22 + row * 22, lengths[row] ?? 0, 8],
  ]),
  workspaces: each(3, row => [
    [20, 20 + row * 36, 24, 24, (['orange', 'sky', 'green'] as const)[row]],
    [56, 28 + row * 36, lengths[row] ?? 0, 8],
  ]),
  dashboard: [
    [20, 20, 96, 44],
    [124, 20, 96, 44, 'sky'],
    ...each(6, bar => [
      [24 + bar * 33, 120 - ((bar * 17) % 40) - 8, 20, ((bar * 17) % 40) + 8, 'accent'] satisfies Bar,
    ]),
  ],
  document: [
    [20, 20, 110, 14, 'accent'],
    ...each(5, line => [[20, 48 + line * 15, 200 - ((line * 37) % 80), 7] satisfies Bar]),
  ],
  chat: [
    [20, 20, 110, 24],
    [110, 52, 110, 24, 'accent'],
    [20, 84, 80, 24],
  ],
  steps: [
    [20, 54, 52, 32, 'orange'],
    [72, 68, 22, 4],
    [94, 54, 52, 32, 'violet'],
    [146, 68, 22, 4],
    [168, 54, 52, 32, 'green'],
  ],
  calendar: [
    ...each(28, day => [[20 + (day % 7) * 29, 20 + Math.floor(day / 7) * 27, 24, 22] satisfies Bar]),
    [49, 26, 53, 9, 'violet'],
    [136, 53, 24, 9, 'sky'],
    [78, 80, 82, 9, 'green'],
  ],
  form: [
    [20, 18, 70, 7],
    [20, 30, 200, 18],
    [20, 58, 96, 7],
    [20, 70, 200, 18],
    [20, 104, 58, 18, 'accent'],
  ],
  entry: [
    [20, 18, 14, 14, 'accent'],
    [44, 20, 120, 10],
    ...each(3, row => [
      [44, 48 + row * 24, 46, 8],
      [108, 45 + row * 24, 60 + row * 20, 14, (['violet', 'sky', 'orange'] as const)[row]],
    ]),
  ],
  files: each(3, file => [
    [20 + file * 70, 20, 60, 76, (['sky', 'orange', 'green'] as const)[file]],
    [20 + file * 70, 106, 46, 7],
  ]),
  plan: each(4, row => [
    [20, 22 + row * 27, 14, 14],
    [44 + row * 26, 22 + row * 27, 92, 14, (['violet', 'sky', 'orange', 'green'] as const)[row]],
  ]),
  feed: each(4, row => [
    [20, 20 + row * 28, 16, 16, row ? 'quiet' : 'accent'],
    [46, 20 + row * 28, lengths[row] ?? 0, 7],
    [46, 31 + row * 28, 60, 5],
  ]),
} satisfies Record<string, Bar[]>
type Drawing = keyof typeof drawings

const byResource = {
  entry: 'table',
  list: 'table',
  workspace: 'workspaces',
  automation: 'steps',
  automationActivities: 'feed',
  webhook: 'steps',
  notification: 'feed',
} as const satisfies Record<string, Drawing>
const byListType: Partial<Record<string, Drawing>> = { project: 'board', taskList: 'tasks' }
const byWorkspaceType: Partial<Record<string, Drawing>> = {
  dashboards: 'dashboard',
  document: 'document',
  groupChat: 'chat',
}

interface PlaceholderImageProps {
  /** Counts more than the kind of the resource. */
  drawing?: Drawing
  resourceType: keyof typeof byResource
  listType?: string
  workspaceType?: string
}

/** What an empty screen will look like once something is there. */
export function PlaceholderImage({ drawing, resourceType, listType = '', workspaceType = '' }: PlaceholderImageProps) {
  const special =
    resourceType === 'list'
      ? byListType[listType]
      : resourceType === 'workspace'
        ? byWorkspaceType[workspaceType]
        : undefined
  return (
    <svg class="ui-placeholder" viewBox="0 0 240 140" aria-hidden="true">
      {drawings[drawing ?? special ?? byResource[resourceType]].map(([x, y, width, height, tone = 'quiet'], index) => (
        <rect
          key={index}
          class={`ui-placeholder__${tone === 'quiet' || tone === 'accent' ? tone : 'color'}`}
          data-color={tone}
          {...{ x, y, width, height }}
          rx={Math.min(height, width, 12) / 3}
        />
      ))}
    </svg>
  )
}
