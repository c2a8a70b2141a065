import type { Activity } from '#contract/activities'
import { nameProvider, readSentenceNames, type SentenceNameKey } from './activity-texts'

/** Who wrote a comment, for paper and files: also an automation does, and people who are gone. */
export function nameAuthor(
  { userId, userDisplayname, originProvider, originData }: Activity,
  translate: (key: SentenceNameKey) => string,
): string {
  const { providerNames, unknownNames } = readSentenceNames(translate)
  if (userId) return userDisplayname || unknownNames.user
  return nameProvider(originProvider, providerNames, originData?.accessName, unknownNames.provider)
}
