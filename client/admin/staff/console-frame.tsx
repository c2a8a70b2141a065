import './console.css'
import { carryOut, component, directive, RouterView, tavrikIsOnMobilePhone } from '#client/core'
import { Button, Icon, Tab, Tabs } from '#client/ui'
import type { StateName } from '#contract/define'

const tabs = [
  ['Summary', 'admin.summary'],
  ['Organizations', 'admin.organizations'],
  ['Users', 'admin.userSearch'],
  ['Active Users', 'admin.activeUsers'],
  ['Cold Storage', 'admin.coldStorage'],
  ['Themes', 'admin.backgrounds'],
  ['Retention', 'admin.retention'],
  ['Statistics', 'admin.statistics'],
  ['Automations', 'admin.automations'],
  ['Registrations', 'admin.registrations'],
  ['OAuth', 'admin.oauth'],
] as const satisfies readonly (readonly [string, StateName])[]

/** What stands around each page of the console. */
export const ConsoleFrame = component('adminLayout', (_, scope) => {
  const { state$, goToState } = scope.service('TavrikUrlService')
  const leave = () => carryOut(goToState({ name: 'index', options: { inherit: false } }))
  // There are more than a phone has room for.
  const showsChosen = directive((bar: HTMLElement) =>
    state$.stream(() =>
      scope.after(0, () =>
        bar.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest', inline: 'center' }),
      ),
    ),
  )
  return () => (
    <main class="ui-sheet tavrik-staff">
      <header class="ui-bar">
        {/* Elsewhere the navigation stands beside it. */}
        {tavrikIsOnMobilePhone && <Button kind="quiet" icon="chevron-left" label="Home" onPress={() => void leave()} />}
        <span class="ui-tile" data-color="grey">
          <Icon name="shield-lock" />
        </span>
        <h1 class="ui-bar__title">Admin</h1>
      </header>
      <div class="ui-bar ui-bar--line" ref={showsChosen}>
        <Tabs
          label="Pages"
          value={state$.getValue().name}
          onChange={name => carryOut(goToState({ name, options: { inherit: false } }))}
        >
          {tabs.map(([title, name]) => (
            <Tab key={name} of={name}>
              {title}
            </Tab>
          ))}
        </Tabs>
      </div>
      <RouterView />
    </main>
  )
})
