/** What the build makes: the texts of every language, and for the service worker the names of all files. */
declare module 'virtual:texts' {
  type Texts = Readonly<Record<string, string>>
  /** `english` holds what the language lacks. */
  export const languages: Readonly<Record<string, () => Promise<{ texts: Texts; english: Texts }>>>
}

declare module 'virtual:build' {
  export const files: readonly string[]
  /** The one that the page names. */
  export const firstScript: string
  export const version: string
}
