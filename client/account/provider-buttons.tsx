import { component, text } from '#client/core'
import { Button } from '#client/ui'
import { providers } from './providers'

/** One button for each provider that the platform works with. */
export const ThirdPartyAuthenticationButtons = component<{ nextState?: string | null; isLogin?: boolean }>(
  'tavrikThirdPartyAuthenticationButtons',
  ({ nextState$, isLogin$ }, scope) => {
    const { signInProviders } = scope.service('globals')
    const isShown = scope.service('appConfig').get('LoginAndRegisterDialog.showThirdPartyOptions')
    const offered = Object.values(providers)
      .filter(({ name }) => isShown && signInProviders.includes(name))
      .toSorted((a, b) => a.sortOrder - b.sortOrder)

    return () =>
      offered.length > 0 && (
        <div class="tavrik-account__providers">
          {offered.map(provider => (
            <Button
              key={provider.name}
              size="l"
              icon={provider.icon}
              label={text('ACCOUNT.CONTINUE_WITH', { provider: provider.displayName })}
              onPress={() =>
                void scope
                  .service('ThirdPartyAuthenticationService')
                  .authenticate({ provider, isLogin: Boolean(isLogin$.getValue()), nextState: nextState$.getValue() })
              }
            />
          ))}
        </div>
      )
  },
)
