/** What the build makes: the texts of every language, and for the service worker the names of all files. */
declare module 'virtual:texts' {
  type Texts = Parameters<typeof import('#client/core').setTexts>[0]
  /** `english` holds what the language lacks. */
  type File = () => Promise<{ texts: Texts; english: Texts }>
  export const languages: Readonly<
    Record<string, Record<'entrance' | 'home' | 'areas' | 'form' | 'account' | 'desktop', File>>
  >
}

/** For the server: every language with the function that reads its texts. */
declare module 'virtual:server-texts' {
  type LanguageKey = import('#shared/formats/languages').LanguageKey
  export const texts: Readonly<Record<LanguageKey, () => Readonly<Record<string, string>>>>
}

declare module 'virtual:build' {
  export const files: readonly string[]
  /** Those with the texts of each language but English, which are not among them. */
  export const texts: Readonly<Record<string, readonly string[]>>
  /** Those of them that are small, and where they lie together: their texts by their addresses. */
  export const small: { readonly address: string; readonly files: readonly string[] }
  /** The one that the page names. */
  export const firstScript: string
  export const version: string
}

declare module 'virtual:lazy-services' {
  export const lazyNames: readonly string[]
  /** The module in whose `….lazy.ts` each service is made. */
  export const moduleOfService: Readonly<Record<string, string>>
}

declare module 'virtual:dialogs' {
  /** The name of every dialog in small letters, without "dialog", parted by blanks. */
  export const dialogs: string
}
