/**
 * What the server itself writes, in the language of whoever reads it: mails, exports, the names of first fields and
 * views, the samples. Its texts lie in `localization/<language>/server*.json`, with some of the page's that it needs too.
 */
import { texts } from 'virtual:server-texts'
import { memoize } from 'es-toolkit'
import { IntlMessageFormat } from 'intl-messageformat'
import type { User } from '#contract/users'
import type activities from '#localization/en/activities.json'
import type forms from '#localization/en/forms.run.json'
import type home from '#localization/en/home.json'
import type lists from '#localization/en/lists.views.json'
import type model from '#localization/en/model.json'
import type server from '#localization/en/server.json'
import type samples from '#localization/en/server.samples.json'
import type dates from '#localization/en/ui.date.json'
import type { SentenceNameKey } from '#shared/activities/activity-texts'
import type { getEnrichmentSummary } from '#shared/activities/enrichment-summary'
import { getDateLocale, getLanguageForTag, type LanguageKey, languages } from '#shared/formats/languages'

type ViewName = Extract<
  keyof (typeof dates & typeof home & typeof lists & typeof model),
  `VIEW_MODI.${string}` | `USER_VIEW_NAMES.${string}`
>
export type TextKey =
  | keyof (typeof activities & typeof forms & typeof samples & typeof server)
  | ViewName
  | SentenceNameKey
  | ReturnType<typeof getEnrichmentSummary>['translateId']
export type Translate = (key: TextKey, values?: Readonly<Record<string, string | number>>) => string

/** A language is read when somebody first needs it, and a message when it is first written. */
const readWordings = memoize((language: LanguageKey) => texts[language]())
const translatorOf = memoize((language: LanguageKey): Translate => {
  const wordings = readWordings(language)
  const compile = memoize(
    (key: TextKey) =>
      new IntlMessageFormat(
        wordings[key] ?? readWordings('en')[key] ?? key,
        languages[language].dateLocale,
        undefined,
        { ignoreTag: true },
      ),
  )
  return (key, values) => String(compile(key).format(values))
})

/** For keys that are put together. */
export const isTextKey = (key: string): key is TextKey => Object.hasOwn(readWordings('en'), key)

/** `language`: as settings name it, or as a browser does: "de-AT,de;q=0.9". */
export const translatorIn = (language: string | null | undefined): Translate =>
  translatorOf(getLanguageForTag(language ?? ''))
export const translatorFor = (user: Pick<User, 'settings'> | undefined): Translate =>
  translatorIn(user?.settings?.language)

/** For dates, and for whoever reads a page aloud. */
export const localeIn = (language: string | null | undefined): string => getDateLocale(language ?? '')
