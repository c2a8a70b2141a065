/**
 * The pages of a list's or workspace's dialog. Beside the window they stand in a column, and one is always open; on a
 * phone each is a page of its own.
 *
 * A page is a dialog that is found by its name: an area that builds `ListAccessDialog` has its tab with it.
 */
import './settings-nav.css'
import type { ComponentChildren } from 'preact'
import { component, ObservableValue, peek } from '#client/core'
import {
  type Dialog,
  DialogContent,
  type DialogOptions,
  DialogToggle,
  dialogAround,
  Icon,
  type IconName,
  ListRow,
  ListSection,
} from '#client/ui'

export interface SettingsTab {
  /** One that no caller opens at the start needs none. */
  id?: string
  icon: IconName
  title: string
  /** How many there are. */
  facts?: ComponentChildren
  opens(how: DialogOptions): Dialog<unknown>
}

interface SettingsNavProps {
  /** Above the pages: the icon and name of the place. */
  heading: ComponentChildren
  tabs: readonly SettingsTab[]
  /** Open at the start. Without it: the first, where there is room for it. */
  initialTab: string | null | undefined
}

export const SettingsNav = component<SettingsNavProps>('tavrikSettingsNav', (props, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const $dialog = dialogAround(scope)
  const how: DialogOptions = { containerKey: $dialog?.containerKey, useAsDetails: $dialog?.isMaster || undefined }
  const initial = peek(props.initialTab$)
  const first = dialogs.isThereEnoughSpaceForMasterAndDetails() ? peek(props.tabs$)[0]?.id : undefined
  const open = initial === undefined ? first : initial
  const openFlags = new Map<string, ObservableValue<boolean>>()
  const flagOf = ({ id, title }: SettingsTab) => {
    const key = id ?? title
    const flag = openFlags.get(key) ?? ObservableValue(id !== undefined && id === open)
    openFlags.set(key, flag)
    return flag
  }

  return () => {
    const tabs = props.tabs$.getValue()
    if ($dialog?.isMaster) {
      return (
        <nav class="tavrik-ui-dialog__nav">
          <div class="tavrik-settings-nav__place">{props.heading$.getValue()}</div>
          {tabs.map(tab => (
            <DialogToggle key={tab.id ?? tab.title} opens={() => tab.opens(how)} isOpen$={flagOf(tab)}>
              <button type="button" class="ui-nav-row">
                <Icon name={tab.icon} />
                <span class="ui-truncate">{tab.title}</span>
                {tab.facts !== undefined && <span class="ui-count ui-push">{tab.facts}</span>}
              </button>
            </DialogToggle>
          ))}
        </nav>
      )
    }
    return (
      <DialogContent>
        <ListSection header={<span class="tavrik-settings-nav__place">{props.heading$.getValue()}</span>}>
          {tabs.map(tab => (
            <DialogToggle key={tab.id ?? tab.title} opens={() => tab.opens(how)} isOpen$={flagOf(tab)}>
              <ListRow tag="button" icon={tab.icon} title={tab.title} right={tab.facts} opens="page" />
            </DialogToggle>
          ))}
        </ListSection>
      </DialogContent>
    )
  }
})
