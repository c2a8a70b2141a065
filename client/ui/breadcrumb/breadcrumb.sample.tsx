/*
 * Shows the same path of four places once in full width and once in a narrow frame.
 */
import { ObservableValue } from '#client/core'
import { Breadcrumb } from './breadcrumb'

export const title = 'Path'

const places = [
  ['Fernhill Studio', 'ti ti-organization-o'],
  ['Kestrel Coffee', 'ti ti-folder'],
  ['Rebrand', 'ti ti-collection-two-ios'],
  ['Label system for 250 g bags', undefined],
] as const
const path$ = ObservableValue(
  places.map(([title, iconClassNames]) => ({ key: title, title, iconClassNames, onClick: () => {} })),
)
const Sample = () => <Breadcrumb path$={path$} pathTitle$={ObservableValue('Path')} />

/**
 * In 440 pixels only the first and the last place fit, so the two between them go behind the dots.
 */
export const states = {
  'With room for all': () => <Sample />,
  'With less': () => (
    <div style="width: 440px; max-width: 100%">
      <Sample />
    </div>
  ),
}
