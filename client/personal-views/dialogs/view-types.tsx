import { component, peek, type Scope } from '#client/core'
import { iconOf, ListRow, ListSection } from '#client/ui'
import type { UserViewType } from '#shared/views/view-types'

/** What this client can show over many lists, in the order in which it is offered. */
export const getUserViewTypes = (scope: Scope) =>
  scope
    .service('getTranslatedUserViewModes')()
    .filter(({ isSupported }) => isSupported)
export type UserViewOption = ReturnType<typeof getUserViewTypes>[number]

interface ViewTypesProps {
  isBusy: boolean
  /** Leaves out those that only their owner can see. */
  isShared?: boolean
  onChoose: (option: UserViewOption) => void
}

/** A press on a type makes a view of it. */
export const ViewTypes = component<ViewTypesProps>('tavrikUserViewTypes', ({ isBusy$, isShared$, onChoose }, scope) => {
  const options = getUserViewTypes(scope).filter(({ canBeShared }) => canBeShared || !peek(isShared$))
  return () => (
    <ListSection isMenu>
      {options.map(option => (
        <ListRow
          key={option.type satisfies UserViewType}
          role="menuitem"
          icon={iconOf(option.iconClassNames)}
          title={option.title}
          subTitle={option.description}
          isDisabled={isBusy$.getValue()}
          onPress={() => onChoose(option)}
        />
      ))}
    </ListSection>
  )
})
