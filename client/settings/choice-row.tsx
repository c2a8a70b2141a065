import { ListRow, type MenuItems, MenuToggle } from '#client/ui'

/** A setting with a few values, which takes effect at once. */
export const ChoiceRow = ({ title, value, items }: { title: string; value: string; items: () => MenuItems }) => (
  <MenuToggle items={items} heading={title} isAtEnd>
    <ListRow title={title} right={value} opens="dropdown" onPress={() => {}} />
  </MenuToggle>
)
