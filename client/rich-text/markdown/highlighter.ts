import './code.css'
import hljs from 'highlight.js/lib/common'
import type { Highlighter } from '#shared/markdown/code'

export const highlighter: Highlighter = {
  getLanguage: name => hljs.getLanguage(name === 'sass' ? 'scss' : name),
  highlight: (code, { language }) =>
    hljs.highlight(code, { language: language === 'sass' ? 'scss' : language, ignoreIllegals: true }),
}
