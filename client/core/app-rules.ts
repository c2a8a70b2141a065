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

type ForThisApp<Question> = Omit<Question, 'appType'> & { appType?: AppType }

export function makeAppRules({ globals }: Needs<'globals'>) {
  const answered =
    <Question extends { appType?: AppType }, Answer>(rule: (question: Question) => Answer) =>
    (question: ForThisApp<Question>): Answer =>
      rule({ ...question, appType: question.appType ?? globals.appType } as Question)

  return {
    getTranslateValues: (named: Parameters<typeof getTranslateValues>[0] = {}) => answered(getTranslateValues)(named),
    getUserSettingsForAppWithDefaults: answered(getUserSettingsForAppWithDefaults),
    isListSupportedByApp: answered(isListSupportedByApp),
    isWorkspaceSupportedByApp: answered(isWorkspaceSupportedByApp),
    filterWorkspacesWithListsForApp: answered(filterWorkspacesWithListsForApp),
    getMigratableListTypesForApp: answered(getMigratableListTypesForApp),
    canMigrateListTypeForApp: answered(canMigrateListTypeForApp),
  }
}
export type AppRules = ReturnType<typeof makeAppRules>
