/** What user names and passwords must be like, and how texts mention people. */

export const usernameMinimumLength = 4
export const usernameMaximumLength = 100
export const passwordMinimumLength = 8

export const validUsernameRegex = /^[a-z0-9_-]{4,100}$/i
/**
 * Each run of characters that no user name may hold. Shared and global: use it with `replace` only, `test` remembers
 * its place.
 */
export const usernameDisallowedCharsRegex = /[^a-z0-9_-]+/gi

/** Whoever mentions this name mentions everybody. */
export const usernameToMentionAllUsers = 'all'
/** Japanese and Chinese have no spaces between words: there a mention may follow any letter or sign. */
export const eastAsianLetters = '\\u3000-\\u9fff\\uac00-\\ud7af\\uff00-\\uffef'
/**
 * Captures the mention with its "@", which keyboards there write as wide as their letters. Shared and global: use it with
 * `matchAll` or `replace` only, `test` remembers its place.
 */
export const mentionUsernameRegex = new RegExp(`(?:^|[\\s${eastAsianLetters}])([@＠][a-z0-9_-]+)`, 'gi')
/** Whom a message mentions, without the "@", each once and in that order. */
export const parseMentionUsernames = (message: string): string[] => [
  ...new Set(Array.from(message.matchAll(mentionUsernameRegex), ([, mention]) => (mention as string).slice(1))),
]
