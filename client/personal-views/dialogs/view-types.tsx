import { component, ObservableValue, peek, type Scope } from '#client/core'
import { iconOf, ListRow, ListSection } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import type { UserViewType } from '#shared/views/view-types'

/** What this client can show over many lists, in the order in which it is offered. */
export const getUserViewTypes = (scope: Scope) =>
  scope
    .service('getTranslatedUserViewModes')()
    .filter(({ isSupported }) => isSupported)
export type UserViewOption = ReturnType<typeof getUserViewTypes>[number]

interface ViewTypesProps {
  /** Leaves out those that only their owner can see. */
  isShared?: boolean
  create: (option: UserViewOption) => Promise<unknown>
  /** It waits for a connection: one more press would make a second one. */
  onWaiting: () => void
}

/** A press on a type makes a view of it; pressed twice, it makes one. */
export const ViewTypes = component<ViewTypesProps>('tavrikUserViewTypes', (props, scope) => {
  const { isShared$, create, onWaiting } = props
  const isCreating$ = ObservableValue(false)
  async function choose(option: UserViewOption): Promise<void> {
    if (peek(isCreating$)) return
    isCreating$.setValue(true)
    try {
      await create(option)
    } catch (error) {
      if (TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE') onWaiting()
    } finally {
      isCreating$.setValue(false)
    }
  }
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
          isDisabled={isCreating$.getValue()}
          onPress={() => void choose(option)}
        />
      ))}
    </ListSection>
  )
})
