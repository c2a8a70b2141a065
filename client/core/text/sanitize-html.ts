/**
 * Makes HTML from data safe to show: only known tags, attributes and styles remain.
 * An unknown tag is no threat to the reader but part of what somebody wrote, so it shows as text.
 * Loaded with the first `<Html>`.
 */
import DOMPurify from 'dompurify'
import { isSafeAddress } from './links'

const everywhere = 'class style data-start-line data-end-line title'
const svgShape = 'id pathlength systemlanguage transform'
const cell = 'align valign'

/** The attributes of each tag, besides those that are allowed everywhere. */
const attributesByTags: Record<string, string> = {
  'abbr address article aside b big br caption center cite code dd div dl dt em fieldset figcaption figure footer': '',
  'h1 h2 h3 h4 h5 h6 header hr i label legend li mark nav p pre s section small span strike strong sub summary sup tt u ul':
    '',
  a: 'target href id systemlanguage transform tavrik-inline',
  area: 'shape coords href alt',
  audio: 'autoplay controls crossorigin loop muted preload src',
  'bdi bdo': 'dir',
  blockquote: 'cite',
  'col colgroup': `span width ${cell}`,
  'del ins': 'datetime',
  details: 'open',
  font: 'color size face',
  img: 'src alt width height',
  ol: 'start',
  table: `width border ${cell}`,
  'tbody tfoot thead': cell,
  'td th': `width rowspan colspan ${cell}`,
  tr: `rowspan ${cell}`,
  video: 'autoplay controls crossorigin loop muted playsinline poster preload src height width',

  svg: 'height id preserveaspectratio systemlanguage transform viewbox width x y zoomandpan',
  'g defs switch': 'id systemlanguage transform',
  symbol: 'id preserveaspectratio viewbox',
  view: 'id preserveaspectratio viewbox zoomandpan',
  'desc metadata title': 'id',
  style: 'id media type',
  circle: `cx cy r ${svgShape}`,
  ellipse: `cx cy rx ry ${svgShape}`,
  line: `x1 x2 y1 y2 ${svgShape}`,
  path: `d ${svgShape}`,
  'polygon polyline': `points ${svgShape}`,
  rect: `height rx ry width x y ${svgShape}`,
  'text tspan': 'dx dy id lengthadjust rotate systemlanguage textlength transform x y',
  textpath: 'href id lengthadjust method startoffset systemlanguage textlength transform',
  image: 'height href id preserveaspectratio systemlanguage transform width x y',
  clippath: 'clippathunits id systemlanguage transform',
  mask: 'height id maskcontentunits maskunits systemlanguage width x y',
  marker: 'id markerheight markerunits markerwidth preserveaspectratio refx refy viewbox',
  pattern:
    'height href id patterncontentunits patterntransform patternunits preserveaspectratio systemlanguage viewbox width x y',
  filter: 'filterunits height href id primitiveunits width x y',
  lineargradient: 'gradienttransform gradientunits href id spreadmethod x1 x2 y1 y2',
  radialgradient: 'cx cy fx fy gradienttransform gradientunits href id r spreadmethod',
  stop: 'id offset',
  mpath: 'href id',
  'animatemotion animatetransform': 'id systemlanguage',
}

const attributesOf = new Map(
  Object.entries(attributesByTags).flatMap(([tags, attributes]) =>
    tags.split(' ').map(tag => [tag, new Set(`${everywhere} ${attributes}`.trim().split(' '))] as const),
  ),
)

/** Style properties, those beginning with such a word included: `border` stands for `border-top-width` too. */
const styles = [
  'top left bottom color width height min-width min-height max-width max-height vertical-align background-color opacity visibility display float clear direction',
  'margin padding border font line-height letter-spacing word-spacing text white-space word-break overflow-wrap hyphens list-style table-layout caption-side',
  'fill stroke stop clip mask marker filter dominant-baseline alignment-baseline paint-order vector-effect shape-rendering',
]
const allowedStyle = new RegExp(`^(?:${styles.join(' ').replaceAll(' ', '|')})(?:-|$)`)
/**
 * A drawing may point to its own gradients and masks. Any other address would tell its owner who reads this, and when.
 */
const outsideAddress = /url\((?!\s*["']?#)/i

const isAllowedStyle = (name: string, value: string): boolean =>
  (allowedStyle.test(name) || (name === 'position' && value === 'relative')) && !outsideAddress.test(value)

function cleanStyle(style: CSSStyleDeclaration): string {
  for (const name of [...style]) if (!isAllowedStyle(name, style.getPropertyValue(name))) style.removeProperty(name)
  return style.cssText
}

/** What pictures, sounds and drawings may load. */
const sources = ['http://', 'https://', 'mailto:', 'tel:', 'data:image/', 'ftp://', './', '../', '#', '/']

const isAllowedAddress = (tag: string, address: string): boolean =>
  tag === 'a' ? isSafeAddress(address) : sources.some(start => address.startsWith(start))

/** A drawing may style itself, and nothing around it. */
function confineStyle(element: Element): void {
  const drawing = element instanceof SVGStyleElement && element.ownerSVGElement
  if (!drawing) {
    element.remove()
    return
  }
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(element.textContent ?? '')
  const rules = [...sheet.cssRules].flatMap(rule =>
    rule instanceof CSSStyleRule ? `${rule.selectorText} { ${cleanStyle(rule.style)} }` : [],
  )
  element.textContent = `@scope { ${rules.join(' ')} }`
  // The rules hold inside the parent of their element. One that is there already must stay: the walk would meet it
  // again and again.
  if (element.parentNode !== drawing) drawing.prepend(element)
}

/** Classes of the page itself would bring its looks along: a text could pose as a dialog. Those that texts need stay. */
const classOfPage = /^(?:ui|tavrik)-(?!code-block|markdown-table|math|highlight-match|notebook-reference)/
const cleanClasses = (classes: string): string =>
  classes
    .split(/\s+/)
    .filter(name => name && !classOfPage.test(name))
    .join(' ')

const purifier = DOMPurify(window)
purifier.setConfig({
  ALLOWED_TAGS: [...attributesOf.keys()],
  ALLOWED_ATTR: [...new Set([...attributesOf.values()].flatMap(names => [...names]))],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOW_UNKNOWN_PROTOCOLS: true,
})
purifier.addHook('uponSanitizeElement', (node, { tagName }) => {
  if (tagName === 'style') confineStyle(node as Element)
})
purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute
  const tag = element.nodeName.toLowerCase()
  if (attrName === 'style') attribute.attrValue = cleanStyle((element as HTMLElement).style)
  if (attrName === 'class') attribute.attrValue = cleanClasses(attrValue)
  const isAddress = attrName === 'href' || attrName === 'src'
  const isEmptied = attrName === 'class' && !attribute.attrValue
  const isSafe = !isAddress || isAllowedAddress(tag, attrValue)
  attribute.keepAttr = Boolean(attributesOf.get(tag)?.has(attrName)) && isSafe && !isEmptied
})
purifier.addHook('afterSanitizeAttributes', element => {
  if (element.hasAttribute('target')) element.setAttribute('rel', 'noopener')
})

const escapeUnknownTags = (html: string): string =>
  html.replace(/<(\/?)([a-z][^\s/>]*)/gi, (tag, slash, name) =>
    attributesOf.has(name.toLowerCase()) ? tag : `&lt;${slash}${name}`,
  )

export const sanitizeHtml = (html: string): string => purifier.sanitize(escapeUnknownTags(html))
