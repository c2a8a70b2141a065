/** The written pages. Their examples are requests that the server answers as shown: a test asks each of them. */
const files = import.meta.glob<string>('./*.md', { query: '?raw', import: 'default', eager: true })

const titles = {
  introduction: 'Welcome!',
  authentication: 'Authentication and Authorization',
  'naming-convention': 'Naming Conventions',
  structure: 'Tavrik Structure',
  examples: 'Examples',
  errors: 'Errors',
  quotas: 'Quotas',
  'rate-limits': 'Rate Limits',
  'developer-portal': 'Tavrik Developer Portal',
} as const

export const apiDocumentationOverviewPages = Object.entries(titles).map(([id, title]) => ({
  id,
  title,
  text: files[`./${id}.md`] ?? '',
}))
