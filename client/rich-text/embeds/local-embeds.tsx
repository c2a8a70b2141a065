/** Entries, lists and files of this platform inside a text. Their cards and badges belong to areas above, and are shown by name. */
import type { ComponentChildren } from 'preact'
import { component, ObservableValue, peek } from '#client/core'
import { DynamicComponent, findParamsOf } from '#client/shell'
import { Embedded } from './embedded'

interface LinkProps {
  link: ComponentChildren
}

export const ListEmbed = component<LinkProps & { listShortId: string }>(
  'tavrikListEmbed',
  ({ listShortId$, link$ }, scope) => {
    const ask = () => scope.service('WorkspacesAndListsLiveCache').getList(findParamsOf(listShortId$.getValue()))
    return () => (
      <Embedded ask={ask} link={link$.getValue()}>
        {list => <DynamicComponent component="tavrik-list-badge" attributes={{ list }} />}
      </Embedded>
    )
  },
)

export const EntryEmbed = component<LinkProps & { listShortId: string; entryAllId: string }>(
  'tavrikEntryEmbed',
  (props, scope) => {
    const { listShortId$, entryAllId$, link$ } = props
    async function ask() {
      const list = await scope.service('WorkspacesAndListsLiveCache').getList(findParamsOf(listShortId$.getValue()))
      const entry = await scope
        .service('TavrikStore')
        .entries({ listId: list.id })
        .loadEntryUsingAllId({ listEntryAllId: entryAllId$.getValue() })
      const isOpenList = peek(scope.service('TavrikUrlService').state$).params.listShortId === list.shortId
      return {
        list$: ObservableValue(list),
        entry$: ObservableValue(entry),
        maxListElements: 4,
        imagePosition: 'right',
        openAsModal: !isOpenList,
      } as const
    }
    return () => (
      <Embedded ask={ask} link={link$.getValue()}>
        {card => <DynamicComponent component="tavrik-badge" attributes={card} />}
      </Embedded>
    )
  },
)

export const FileEmbed = component<LinkProps & { fileAllId: string }>(
  'tavrikFileEmbed',
  ({ fileAllId$, link$ }, scope) => {
    const ask = () =>
      scope.service('HttpService').ask('GET files/:fileAllId/model', { fileAllId: fileAllId$.getValue() })
    return () => (
      <Embedded ask={ask} link={link$.getValue()}>
        {file => <DynamicComponent component="tavrik-file-badge" attributes={{ file }} />}
      </Embedded>
    )
  },
)
