/** A link can name the language, as in `/l/plan?lang=fr`: for whoever opens the page with it, or follows it in there. */
import type { UIRouter } from '@uirouter/core'
import type { TavrikLanguageService } from './language-service'

type Languages = Pick<TavrikLanguageService, 'isReady' | 'chooseLanguage'>

export function followLanguageOfLinks({ transitionService }: UIRouter, { isReady, chooseLanguage }: Languages): void {
  const choose = (language: string | null | undefined) =>
    language &&
    isReady()
      .then(() => chooseLanguage(language))
      .catch(() => {})
  /** It counts once: the address that people copy later does not name it. */
  function takeFromAddress(): string | null {
    const address = new URL(location.href)
    const language = address.searchParams.get('lang')
    if (language === null) return null
    address.searchParams.delete('lang')
    history.replaceState(history.state, '', address)
    return language
  }
  // Before the router reads the address.
  choose(takeFromAddress())
  // And before it remembers which address is shown.
  transitionService.onSuccess(
    {},
    transition => void choose(takeFromAddress() || transition.options().custom?.language),
    {
      priority: 1,
    },
  )
}
