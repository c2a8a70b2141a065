import { component, text } from '#client/core'
import { Avatar, isConfirmed, Loaded, load, MenuToggle } from '#client/ui'

/** The person's face: behind it lie his settings, and the way out. */
export const AccountMenu = component('tavrikAccountMenu', (_, scope) => {
  const [store, router, confirm] = [scope.service('TavrikStore'), scope.service('TavrikRouter'), scope.service('TavrikConfirmService')]
  const user = load(scope, store.currentUser().load)
  scope.own(store.currentUser().subscribe(user.setValue))

  /** Whoever goes without his unsent changes is told how many they are. */
  async function signOut() {
    const count = store.getQueue().length
    const question = { title: text('ACCOUNT.SIGN_OUT.TITLE', { count }), text: text('ACCOUNT.SIGN_OUT.TEXT'), okButtonText: text('ACCOUNT.SIGN_OUT.DROP') }
    if (!count || (await isConfirmed(confirm.confirmDelete(question))))
      await scope
        .service('AuthenticationService')
        .logout()
        .then(() => location.assign('/login'))
  }

  const items = () => [
    { title: text('ACCOUNT.MENU.PROFILE'), icon: 'user' as const, onPress: () => void router.stateService.go('profile') },
    { title: text('ACCOUNT.MENU.SIGN_OUT'), icon: 'logout' as const, onPress: () => void signOut() },
  ]
  return () => (
    <Loaded of={user} skeleton={null}>
      {({ fullname }) => (
        <MenuToggle items={items} heading={fullname}>
          <button type="button" class="ui-button ui-button--quiet ui-button--icon" aria-label={text('ACCOUNT.MENU.TITLE', { name: fullname })}>
            <Avatar name={fullname} isDecoration />
          </button>
        </MenuToggle>
      )}
    </Loaded>
  )
})
