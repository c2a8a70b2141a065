/**
 * The rules in which apps differ, asked for the app that this build is. Whoever names another one is answered for that.
 */
import {
  canMigrateListTypeForApp,
  filterWorkspacesWithListsForApp,
  getMigratableListTypesForApp,
  getTranslateValues,
  isListSupportedByApp,
  isWorkspaceSupportedByApp,
} from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { getUserSettingsForAppWithDefaults } from '#shared/settings/settings'
import type { Needs } from './module'
import { nameInSentence } from './utils/wording'

type ForThisApp<Question> = Omit<Question, 'appType'> & { appType?: AppType }

export function makeAppRules({ globals }: Needs<'globals'>) {
  const answered =
    <Question extends { appType?: AppType }, Answer>(rule: (question: Question) => Answer) =>
    (question: ForThisApp<Question>): Answer =>
      rule({ ...question, appType: question.appType ?? globals.appType } as Question)

  return {
    /** The names that a list has for its entries stand in the middle of sentences: "0 suppliers". */
    getTranslateValues(named: Parameters<typeof getTranslateValues>[0] = {}) {
      const values = answered(getTranslateValues)(named)
      if (!('entryName' in values)) return values
      const list = named.list ?? undefined
      return { ...values, entryName: nameInSentence(list), entryNamePlural: nameInSentence(list, 2) }
    },
    getUserSettingsForAppWithDefaults: answered(getUserSettingsForAppWithDefaults),
    isListSupportedByApp: answered(isListSupportedByApp),
    isWorkspaceSupportedByApp: answered(isWorkspaceSupportedByApp),
    filterWorkspacesWithListsForApp: answered(filterWorkspacesWithListsForApp),
    getMigratableListTypesForApp: answered(getMigratableListTypesForApp),
    canMigrateListTypeForApp: answered(canMigrateListTypeForApp),
  }
}
export type AppRules = ReturnType<typeof makeAppRules>
