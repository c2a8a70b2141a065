/*
 * Shows resource icons in their variants and sizes, and the icon settings at work without a store.
 * The settings sample keeps its resource in an observable and merges each change into it, which
 * passes the new values back to the section.
 */
import { component, ObservableValue } from '#client/core'
import type { IconOwner } from './default-icons'
import { IconSettings } from './icon-settings'
import { ResourceIcon } from './resource-icon'

export const title = 'Icons of lists and workspaces'

const rebrand = { name: 'Rebrand', iconClassNames: 'ti ti-color-swatch', iconColor: 'orange' }

const Settings = component('sampleIconSettings', () => {
  const list$ = ObservableValue<IconOwner>({
    name: 'Time off',
    resourceType: 'taskList',
    iconClassNames: 'fa fa-plane',
    iconColor: '#007aff',
  })
  // Pictures are not merged back: the promise resolves after 1000 ms and the list stays as it was,
  // so a chosen file never gets a preview here.
  return () => (
    <IconSettings
      resource={list$.getValue()}
      resourceType="list"
      onChange={change => list$.setValue({ ...list$.getValue(), ...change })}
      hasPictures
      onPicture={() => new Promise(resolve => setTimeout(resolve, 1000))}
    />
  )
})

export const states = {
  'Its own, that of its kind, initials': () => (
    <div class="ui-line">
      <ResourceIcon resource={rebrand} />
      <ResourceIcon resource={{ ...rebrand, iconColor: '#ffffff', iconBackgroundColor: '#007aff' }} />
      <ResourceIcon resource={{ resourceType: 'taskList' }} resourceType="list" />
      <ResourceIcon resource={{ resourceType: 'folder' }} resourceType="workspace" />
      <ResourceIcon resource={{}} resourceType="organization" />
      <ResourceIcon resource={{ name: 'Invoices', iconBackgroundColor: 'green' }} />
    </div>
  ),
  // `undefined` is the default tile, which lies between `s` and `l`.
  Sizes: () => (
    <div class="ui-line">
      {(['bare', 's', undefined, 'l', 'xl'] as const).map(size => (
        <ResourceIcon key={size} resource={rebrand} size={size} />
      ))}
    </div>
  ),
  Settings: () => <Settings />,
}
