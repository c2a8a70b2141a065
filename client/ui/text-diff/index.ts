export { type Snippet, snippetsOf } from './snippets'
export { TextSnippets } from './text-snippets'
