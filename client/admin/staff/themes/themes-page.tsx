import './themes.css'
import { component, ignoreCancel, text } from '#client/core'
import { getBackgroundPreviewStyles } from '#client/shell'
import { Icon, Loaded, load } from '#client/ui'
import type { Background } from '#contract/backgrounds'
import { AdminBackgroundEditDialog, type EditedBackground } from './background-edit-dialog'
import { backgroundKinds, themeOfNew } from './theme-values'

/** What everybody may choose to have behind their screens. */
export const ThemesPage = component('adminBackgrounds', (_, scope) => {
  const http = scope.service('HttpService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { getAbsolutePath } = scope.service('TavrikUrlService')
  const backgrounds = load(scope, () => http.ask('GET admin/backgrounds'))
  const edit = (background: EditedBackground) =>
    void dialogs.createDialog(AdminBackgroundEditDialog, { background }).open().then(backgrounds.reload, ignoreCancel)

  const drawTile = (background: Background, name: string) => (
    <button
      key={background.id}
      type="button"
      class="admin-backgrounds__tile"
      aria-label={name}
      style={getBackgroundPreviewStyles(background, getAbsolutePath)}
      onClick={() => edit(background)}
    >
      {background.resourceRole && (
        <span>{background.resourceRole === 'darkDefault' ? 'Dark Default' : 'Light Default'}</span>
      )}
    </button>
  )
  return () => (
    <section class="admin-backgrounds ui-scroll">
      <Loaded of={backgrounds}>
        {all =>
          backgroundKinds.map(({ id, translateId }) => {
            const title = text(translateId)
            const own = all.filter(({ type }) => type === id)
            return (
              <section key={id}>
                <h2 class="ui-subheading">{title}</h2>
                <div class="admin-backgrounds__tiles">
                  {own.map((background, index) => drawTile(background, `${title} ${index + 1}`))}
                  <button
                    type="button"
                    class="admin-backgrounds__tile admin-backgrounds__tile--new"
                    aria-label={`New: ${title}`}
                    onClick={() => edit({ type: id, ...themeOfNew(id) })}
                  >
                    <Icon name="plus" />
                  </button>
                </div>
              </section>
            )
          })
        }
      </Loaded>
    </section>
  )
})
