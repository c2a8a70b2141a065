/** `CodeHighlightService`: colours code, once a highlighter is there. Without one, and in languages that it lacks, code is only escaped. */
import { escape as escapeHtml } from 'es-toolkit'

/** What is asked of the library. */
export interface Highlighter {
  getLanguage(name: string): unknown
  highlight(code: string, options: { language: string }): { value: string }
}

const aliases: Readonly<Record<string, string>> = { json: 'js', scss: 'sass' }
const languagesByMimetype: Readonly<Record<string, string>> = {
  'text/xml': 'xml',
  'text/html': 'html',
  'text/javascript': 'js',
  'application/json': 'json',
  'text/css': 'css',
  'text/x-sass': 'sass',
  'text/x-scss': 'scss',
}

const resolve = (language: string | null | undefined): string => {
  const name = (language ?? '').toLowerCase()
  return Object.hasOwn(aliases, name) ? (aliases[name] as string) : name
}

export type CodeHighlightService = ReturnType<typeof makeCodeHighlighting>

export function makeCodeHighlighting(getHighlighter: () => Highlighter | undefined) {
  const findLanguage = (language: string | null | undefined) => {
    const name = resolve(language)
    return name && getHighlighter()?.getLanguage(name) ? name : undefined
  }
  return {
    /** Null while no highlighter is there. */
    getLanguageClassName({ language }: { language?: string | null }): string | null {
      if (!getHighlighter()) return null
      const name = findLanguage(language)
      return name ? `language-${escapeHtml(name)}` : ''
    },
    highlight({ language, code }: { language?: string | null; code: unknown }): string {
      if (typeof code !== 'string') return ''
      const name = findLanguage(language)
      return name ? (getHighlighter()?.highlight(code, { language: name }).value ?? '') : escapeHtml(code)
    },
    getLanguageForMimeType: (mimetype: string | null | undefined): string | undefined =>
      Object.hasOwn(languagesByMimetype, mimetype ?? '') ? languagesByMimetype[mimetype ?? ''] : undefined,
  }
}
