/** A text of the sample, English and German side by side. */
export type Text = readonly [english: string, german: string]

/** Chooses the language. A browser names it as "de-AT,de;q=0.9". */
export const wordsIn =
  (language: string | null | undefined) =>
  ([english, german]: Text): string =>
    /^de\b/i.test(language ?? '') ? german : english
