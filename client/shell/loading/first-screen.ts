import { afterContent, type Injector, ObservableValue } from '#client/core'

/**
 * Lets the store hold back what nobody has asked for, such as copies for times without a connection, until whoever came
 * or signed in sees something. By itself it only knows what the page asks, and not that the files of a screen are on
 * their way.
 */
export function giveWayToFirstScreen(injector: Injector): void {
  const scope = injector.get('PageScope')
  const store = injector.get('TavrikStore')
  const tell = (isLoading: boolean) => void store.noteScreen({ isLoading }).catch(() => {})
  scope.own(
    ObservableValue.when(injector.get('AuthenticationService').currentUser$, () => {
      tell(true)
      afterContent(scope, () => tell(false))
    }),
  )
}
