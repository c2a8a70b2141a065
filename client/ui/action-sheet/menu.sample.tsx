import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { type MenuItem, MenuToggle } from './menu'

export const title = 'Menus'

const Roles = component('sampleRoles', () => {
  const role$ = ObservableValue('Can edit')
  const roles: MenuItem[] = [
    { title: 'Admin', subtitle: 'Manages members and settings' },
    { title: 'Can edit', subtitle: 'Adds, changes and archives tasks' },
    { title: 'Can add', subtitle: 'Changes only own tasks' },
    { title: 'Can comment' },
    { title: 'Can read' },
  ]
  const items = () => [
    ...roles.map(role => ({
      ...role,
      isSelected: role.title === role$.getValue(),
      onPress: () => role$.setValue(role.title),
    })),
    'line' as const,
    { title: 'Limit tasks and fields', hasMore: true },
  ]
  return () => (
    <MenuToggle items={items}>
      <Button kind="quiet">{role$.getValue()}</Button>
    </MenuToggle>
  )
})

export const states = {
  'Actions of an entry': () => (
    <MenuToggle
      heading="Colour system for eight origins"
      items={() => [
        { title: 'Open', icon: 'arrows-diagonal', keys: 'Enter' },
        { title: 'Rename', icon: 'pencil', keys: 'F2' },
        { title: 'Assign', icon: 'user-plus', keys: 'A' },
        { title: 'Due date', icon: 'calendar', keys: 'D' },
        'line',
        { title: 'Duplicate', icon: 'copy', keys: '⌘D' },
        { title: 'Move to another list', icon: 'arrow-move-right' },
        { title: 'Copy link', icon: 'link', isDisabled: true },
        'line',
        { title: 'Archive', icon: 'archive', keys: '⌫', isDanger: true },
      ]}
    >
      <Button kind="quiet" icon="dots" label="More" />
    </MenuToggle>
  ),
  'One of several': () => <Roles />,
}
