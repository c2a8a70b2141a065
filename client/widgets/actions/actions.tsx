import './actions.css'
import { component, keepTrying, ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, Empty } from '#client/ui'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { WidgetProps } from '../framework/widgets'
import { readActions, type WidgetAction } from './action'

/** Buttons that open links and forms. */
export const ActionsWidget = component<WidgetProps>('tavrikActionsWidget', ({ widget$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const toasts = scope.service('ToastService')

  async function openForm({ listId, formViewUuid }: WidgetAction): Promise<void> {
    const list = peek(listsById$)[listId ?? -1]
    if (!list || !listId || !formViewUuid) throw new TavrikError('NOT_FOUND')
    const listElements = await store.elements({ listId }).load()
    await dialogs.show('FormEntryDialog', { list, listElements, formViewUuid })
  }
  function press(action: WidgetAction): void {
    if (action.type === 'form')
      return void openForm(action).catch(error =>
        toasts.error(action.buttonText, { message: describeError(TavrikError.from(error)) }),
      )
    const url = urls.normalizeUrl(action.url ?? '')
    if (url) urls.openInNewTab(url)
  }
  return () => {
    const actions = readActions(widget$.getValue().settings)
    if (!actions.length)
      return <Empty icon="hand-click" title={text('WIDGETS.ACTIONS.EMPTY')} text={text('WIDGETS.ACTIONS.EMPTY_TEXT')} />
    return (
      <ul class="tavrik-actions ui-scroll">
        {actions.map(action => (
          <li key={action.uuid}>
            <Button isWide icon={action.type === 'form' ? 'forms' : 'external-link'} onPress={() => press(action)}>
              <span class="ui-truncate" dir="auto">
                {action.buttonText}
              </span>
            </Button>
            {action.type === 'form' && action.listId && <FormSubtitle listId={action.listId} />}
          </li>
        ))}
      </ul>
    )
  }
})

/** When the reader last added an entry to the form's list. */
const FormSubtitle = component<{ listId: number }>('tavrikActionsWidgetFormSubtitle', ({ listId$ }, scope) => {
  const store = scope.service('TavrikStore')
  const formats = scope.service('FormatService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const subtitle$ = ObservableValue('')
  async function update(listId: number): Promise<void> {
    const userId = peek(currentUser$)?.id
    const elements = await store.elements({ listId }).load()
    const find = (name: 'Created_by' | 'Created_at') =>
      elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName[name].id)?.id
    const createdBy = find('Created_by')
    const createdAt = find('Created_at')
    const [entry] =
      userId && createdBy && createdAt
        ? await store.entries({ listId }).load({
            filter: { AND: { TERMS: [{ elementId: createdBy, filterPersons: [userId], negated: false }] } },
            orderBy: [{ elementId: createdAt, direction: 'desc' }],
            limit: 1,
          })
        : []
    const date = entry?.created_at && formats.dateLocaleHumanized(entry.created_at)
    subtitle$.setValue(date ? text('FORM_LAST_SUBMITTED_ON', { date }) : text('FORM_NOT_SUBMITTED_YET'))
  }
  scope.follow(listId$, (listId, life) => {
    const renew = keepTrying(life, () => update(listId))
    life.own(store.entries({ listId }).subscribe(({ added }) => added?.length && renew()))
    renew()
  })
  return () => <span class="ui-muted ui-small">{subtitle$.getValue()}</span>
})
