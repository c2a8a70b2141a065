import { Cover, type CoverView } from './cover'

export const title = 'Covers'

const covers: readonly (readonly [CoverView, string])[] = [
  ['board', 'orange'],
  ['table', 'blue'],
  ['list', 'yellow'],
  ['timeline', 'violet'],
  ['calendar', 'pink'],
  ['chart', 'green'],
]

export const states = {
  'Every view': () => (
    <div style={{ display: 'grid', gridTemplateColumns: 'repeat(3, 160px)', gap: '16px' }}>
      {covers.map(([view, color]) => (
        <Cover key={view} view={view} color={color} />
      ))}
    </div>
  ),
}
