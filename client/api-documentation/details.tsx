/** What was opened from a page: a request, a response, a parameter or a type. It stands beside the page. */
import type { ComponentChildren } from 'preact'
import { component } from '#client/core'
import { RichText } from '#client/rich-text'
import { Button, ScrollPane } from '#client/ui'
import { textTypes } from '#shared/constants/data-model/fields'
import {
  type ApiMessage,
  type ApiParameter,
  type ApiType,
  apiDocumentationData,
  type DefinitionNode,
} from './content/documentation'

export interface OpenDetails {
  title: string
  message?: ApiMessage
  parameter?: ApiParameter
}
type OpenType = (typeId: string) => void

export const findType = (typeId: string): ApiType | undefined =>
  apiDocumentationData.types[apiDocumentationData.typeLookup[typeId] ?? -1]
export const detailsOfType = (type: ApiType): OpenDetails => ({ title: type.title, message: type })

const Code = ({ text }: { text: string }) => (
  <RichText text={`\`\`\`json\n${text}\`\`\``} textType={textTypes.MARKDOWN} class="tavrik-api__code" />
)

interface DefinitionProps {
  content: DefinitionNode
  level?: number
  name?: ComponentChildren
  openType: OpenType
}

function renderValue(content: DefinitionNode, openType: OpenType): ComponentChildren {
  if (content.type === 'list') return <>list of {renderValue(content.content, openType)}</>
  if (content.type === 'object') return 'object'
  if (content.type === 'value') return content.content
  const { content: typeId } = content
  return (
    <button type="button" class="ui-link" onClick={() => openType(typeId)}>
      {findType(typeId)?.title ?? typeId}
    </button>
  )
}

/** `apiDocumentationObjectDefinition`: a value, and below it its members, each a level deeper. */
function Definition({ content, level = 0, name, openType }: DefinitionProps) {
  const inner = content.type === 'list' ? content.content : content
  return (
    <>
      <div class="tavrik-api__definition">
        <code>
          {level > 0 && <span class="ui-muted">{`${'\u00a0'.repeat(level)}┕ `}</span>}
          {name}
        </code>
        <code class="ui-secondary">{renderValue(content, openType)}</code>
      </div>
      {inner.type === 'object' &&
        inner.content.map(({ key, value, isOptional }) => (
          <Definition
            key={key}
            name={isOptional ? `${key}?` : key}
            content={value}
            level={level + 1}
            openType={openType}
          />
        ))}
    </>
  )
}

const Part = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <>
    <h3 class="ui-subheading">{title}</h3>
    {children}
  </>
)

export function MessageParts({ message, openType }: { message: ApiMessage; openType: OpenType }) {
  const { headers = [], description, data, exampleRendered, schema } = message
  return (
    <>
      {description && <p>{description}</p>}
      {headers.length > 0 && (
        <Part title="Headers">
          {headers.map(({ name, value }) => (
            <div key={name} class="tavrik-api__definition">
              <code>{name}</code>
              <code class="ui-secondary">{value}</code>
            </div>
          ))}
        </Part>
      )}
      {data && (
        <Part title="Body">
          <Definition content={data} openType={openType} />
        </Part>
      )}
      {exampleRendered && (
        <Part title="Example">
          <Code text={exampleRendered} />
        </Part>
      )}
      {schema && (
        <Part title="Schema">
          <Code text={schema} />
        </Part>
      )}
    </>
  )
}

interface DetailsPaneProps {
  details: OpenDetails
  /** There is something below it to go back to. */
  hasOthers: boolean
  openType: OpenType
  onBack: () => void
  onClose: () => void
}

export const DetailsPane = component<DetailsPaneProps>(
  'tavrikApiDocumentationDetails',
  ({ details$, hasOthers$, openType, onBack, onClose }) =>
    () => {
      const { title, message, parameter } = details$.getValue()
      const type = parameter && findType(parameter.type)
      return (
        <aside class="ui-sheet tavrik-api__details" aria-label={title}>
          <header class="ui-bar ui-bar--line">
            {hasOthers$.getValue() && <Button kind="quiet" icon="chevron-left" label="Back" onPress={onBack} />}
            <h2 class="ui-bar__title ui-truncate">{title}</h2>
            <span class="ui-push">
              <Button kind="quiet" icon="x" label="Close" onPress={onClose} />
            </span>
          </header>
          <ScrollPane axis="y" class="tavrik-api__parts" key={title}>
            {parameter && (
              <>
                <p>{parameter.description}</p>
                <div class="tavrik-api__definition">
                  <code>Required</code>
                  <code class="ui-secondary">{parameter.required ? 'yes' : 'no'}</code>
                </div>
                {parameter.value && (
                  <div class="tavrik-api__definition">
                    <code>Example</code>
                    <code class="ui-secondary">{parameter.value}</code>
                  </div>
                )}
              </>
            )}
            {type && (
              <Part title={type.title}>
                <MessageParts message={type} openType={openType} />
              </Part>
            )}
            {message && <MessageParts message={message} openType={openType} />}
          </ScrollPane>
        </aside>
      )
    },
)
