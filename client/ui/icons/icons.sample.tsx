import { component, copyToClipboard, load, ObservableValue } from '#client/core'
import { SearchField } from '../input/input'
import { Loaded } from '../load/loaded'
import { Icon, loadAllIcons } from './icon'

export const title = 'Icons'

const query$ = ObservableValue('')

/** To look up what an icon is called: a press copies its name. */
const Finder = component('sample', (_, scope) => {
  const names = load(scope, loadAllIcons)
  return () => (
    <Loaded of={names}>
      {all => {
        const found = all.filter(name => name.includes(query$.getValue().trim().toLowerCase()))
        return (
          <div class="ui-choices">
            <SearchField value$={query$} placeholder={`Search ${all.length} icons`} />
            <div class="ui-line">
              {found.slice(0, 120).map(name => (
                <button
                  key={name}
                  type="button"
                  class="ui-button ui-button--quiet ui-button--icon"
                  title={name}
                  aria-label={name}
                  onClick={() => copyToClipboard(name)}
                >
                  <Icon name={name} />
                </button>
              ))}
            </div>
          </div>
        )
      }}
    </Loaded>
  )
})

export const states = {
  'In text, in toasts and on phones': () => (
    <div class="ui-line">
      <Icon name="calendar" />
      <Icon name="calendar" size="m" />
      <Icon name="calendar" size="l" />
      <Icon name="star-filled" color="yellow" />
      <Icon name="arrow-left" />
      <Icon name="lock" label="Private" />
    </div>
  ),
  'All of them': () => <Finder />,
}
