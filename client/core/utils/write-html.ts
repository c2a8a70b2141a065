/** Markup that is written from a template, for scripts from outside. */
import { kebabCase } from 'es-toolkit'
import { escapeHtml } from '#shared/text/escape'

interface Template {
  tag?: string
  classes?: string | readonly string[]
  attributes?: Record<string, string | number>
  style?: Readonly<Record<string, string | number>>
  children?: readonly Template[]
  text?: string
  html?: string
}

const closesItself = new Set(
  'area base br col command embed hr img input keygen link meta param source track wbr'.split(' '),
)

export function renderJson(template: Template | readonly Template[]): string {
  if (isMany(template)) return template.map(renderJson).join('')
  const { tag = 'div', classes = [], attributes = {}, style, children = [], text = '', html = '' } = template
  const names = [classes].flat().join(' ')
  // Scripts find it in their template afterwards.
  if (style)
    attributes.style = Object.entries(style)
      .map(([name, value]) => `${kebabCase(name)}:${value};`)
      .join('')
  const written = Object.entries(attributes).map(
    ([name, value]) => ` ${kebabCase(name)}="${escapeHtml(String(value).replaceAll('"', "'"))}"`,
  )
  const start = `<${tag}${names && ` class="${names}"`}${written.join('')}`
  if (closesItself.has(tag)) return `${start}/>`
  return `${start}>${escapeHtml(text) || html || renderJson(children)}</${tag}>`
}

const isMany = (template: Template | readonly Template[]): template is readonly Template[] => Array.isArray(template)
