import { component, peek, text } from '#client/core'
import { Button, Chip } from '#client/ui'
import type { Workspace } from '#contract/lists'
import type { Template, TemplateCategory } from '#contract/templates'
import { guestFrameName } from '#shared/people/guest-frame'

interface TemplateDetailsProps {
  template: Template
  categories: readonly TemplateCategory[]
  currentWorkspace: Workspace | null
}

/** Where a browser knows it, such a frame gets no cookies: it shows what everybody sees. */
const asStranger = { credentialless: true } as object

/** One template with the real list as its preview. */
export const TemplateDetails = component<TemplateDetailsProps>('tavrikTemplateDetails', (props, scope) => {
  const urls = scope.service('TavrikUrlService')
  const templates = scope.service('TemplatesService')
  const users = scope.service('AuthenticationService')
  const template = peek(props.template$)
  const currentWorkspace = peek(props.currentWorkspace$)

  const list = template.listToClone ?? template.workspaceToClone?.lists.find(({ isPublic }) => isPublic)
  const previewUrl =
    list &&
    urls.getPublicListUrl({ listShortId: list.shortId, listName: list.name, hide: ['workspaceLists', 'signIn'] })

  async function useTemplate(): Promise<void> {
    if (users.isGuest()) {
      templates.addTemplateToLocalStorage(template)
      return void urls.goToState({ name: 'register' })
    }
    await templates.useTemplate({ template, currentWorkspace })
  }

  return () => (
    <aside class="ui-sheet tavrik-templates__details" aria-label={template.name}>
      <header class="ui-bar">
        <Button
          kind="quiet"
          icon="chevron-left"
          label={text('TEMPLATES.BACK')}
          onPress={() => void urls.goToState({ name: '^' })}
        />
        <span class="ui-push">
          <Button kind="primary" onPress={useTemplate}>
            {text('TEMPLATES.USE')}
          </Button>
        </span>
      </header>
      <div class="tavrik-templates__about">
        <h2 class="tavrik-templates__name">{template.name}</h2>
        <p class="ui-secondary">{template.description}</p>
        <p class="tavrik-templates__chips">
          {template.categoryUUIDReferences.map(uuid => {
            const category = props.categories$.getValue().find(each => each.uuid === uuid)
            return (
              category && (
                <Chip key={uuid} color={template.color}>
                  {category.title}
                </Chip>
              )
            )
          })}
        </p>
      </div>
      {previewUrl ? (
        <iframe
          {...asStranger}
          name={guestFrameName}
          class="tavrik-templates__frame"
          title={text('TEMPLATES.PREVIEW')}
          src={previewUrl}
        />
      ) : (
        <p class="tavrik-templates__frame ui-muted">{text('TEMPLATES.NO_PREVIEW')}</p>
      )}
    </aside>
  )
})
