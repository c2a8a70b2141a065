import { ifRefused, ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  Button,
  CopiedInput,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  Form,
  isConfirmed,
  Loaded,
  load,
  makeForm,
  Notice,
  Select,
} from '#client/ui'
import type { ListFilter } from '#contract/filters'
import type { List, ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { listAddons } from '#shared/formats/addons'
import { createUUID } from '#shared/utils/random'
import { followList } from './follow-list'
import { RemoveAddonRow } from './remove-row'

interface IcalLink {
  hash: string
  summaryElementId?: number
  dateElementId?: number
  descriptionElementId?: number
}
type MappingKey = Exclude<keyof IcalLink, 'hash'>

const ELEMENT_MAPPING = [
  { key: 'summaryElementId', label: 'LIST_ADD_ONS.ICAL_LINK.SUMMARY', type: 'Textfield', isRequired: true },
  { key: 'dateElementId', label: 'LIST_ADD_ONS.ICAL_LINK.DATE', type: 'Date', isRequired: true },
  { key: 'descriptionElementId', label: 'LIST_ADD_ONS.ICAL_LINK.TEXT', type: 'Textfield', isRequired: false },
] as const satisfies readonly { key: MappingKey; type: string; [more: string]: unknown }[]

const linkOf = ({ settings }: List) => (settings?.icalLink ?? undefined) as IcalLink | undefined

/** The address at which calendars outside read a list, and what its events are made of. */
export const TavrikICalLinkAddonDialog = defineDialog<{ list: List }>(
  'TavrikICalLinkAddonDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const list$ = followList(scope, props.list$)
    const { id: listId, uuid } = peek(list$)
    const store = scope.service('TavrikStore')
    const { getAbsolutePath } = scope.service('TavrikUrlService')
    /** Drawn once: whoever copies the address before it is saved has the right one. */
    const newHash = createUUID()
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)
    const mapping$ = ObservableValue<Partial<Record<MappingKey, number>>>({})
    const filterUuid$ = ObservableValue<string | null>(null)

    const loaded = load(scope, async () => {
      const [elements, filters] = await Promise.all([
        store.elements({ listId }).load(),
        // Without them the address is the same for all entries.
        store.listFilters({ listId }).load().catch(ifRefused<ListFilter[]>([])),
      ])
      const held = linkOf(peek(list$))
      mapping$.setValue(
        held
          ? { ...held }
          : {
              summaryElementId: ofType(elements, 'Textfield')[0]?.id,
              dateElementId: ofType(elements, 'Date')[0]?.id,
            },
      )
      return { elements, filters }
    })

    const getAddress = () => {
      const hash = linkOf(list$.getValue())?.hash ?? newHash
      const filter = filterUuid$.getValue()
      return getAbsolutePath(
        `api/v1/lists/${uuid}/ical/${hash}${filter ? `?filter=${encodeURIComponent(filter)}` : ''}`,
      )
    }
    const write = (icalLink: IcalLink) => send(store.list({ id: listId }).update({ settings: { icalLink } }))

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const isPassedBy = reasonToClose === $dialog.reasonsToClose.backButtonClicked
      // Whoever has only looked makes no dates public.
      if (!isSubmit || (isPassedBy && !linkOf(peek(list$)))) return reject()
      if (!form.check()) return
      const { summaryElementId, dateElementId, descriptionElementId } = peek(mapping$)
      const hash = linkOf(peek(list$))?.hash ?? newHash
      if (await write({ hash, summaryElementId, dateElementId, descriptionElementId })) resolve(null)
    })

    async function resetLink(): Promise<void> {
      const held = linkOf(peek(list$))
      if (!held) return
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('LIST_ADD_ONS.ICAL_LINK.RESET_LINK'),
        text: text('LIST_ADD_ONS.ICAL_LINK.RESET_LINK_CONFIRM_MESSAGE'),
        okButtonText: text('BUTTONS.RESET'),
      })
      if (!(await isConfirmed(question))) return
      await write({ ...held, hash: createUUID() })
    }

    function renderMapping(
      { key, label, type, isRequired }: (typeof ELEMENT_MAPPING)[number],
      all: readonly ListElement[],
    ) {
      const mapping = mapping$.getValue()
      const others = ELEMENT_MAPPING.filter(other => other.key !== key).map(other => mapping[other.key])
      const candidates = ofType(all, type)
      const held = mapping[key]
      const isGone = held !== undefined && !candidates.some(({ id }) => id === held)
      const options = [
        ...(isRequired ? [] : [{ value: undefined, title: text('NO_SELECTION') }]),
        ...(isGone ? [{ value: held, title: text('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT') }] : []),
        ...candidates.map(({ id, name }) => ({ value: id, title: name, isDisabled: others.includes(id) })),
      ]
      return (
        <Field
          key={key}
          label={text(label)}
          error={isRequired && held === undefined ? text('MIGRATE_LIST_TYPE.FIELD_MISSING') : undefined}
        >
          <Select<number | undefined>
            value={held}
            options={options}
            onChange={id => mapping$.setValue({ ...peek(mapping$), [key]: id })}
          />
        </Field>
      )
    }

    return () => {
      const isOn = Boolean(linkOf(list$.getValue()))
      return (
        <>
          <DialogHeader title={text('LIST_ADD_ONS.ICAL_LINK.NAME')} submit={text('BUTTONS.SAVE')} />
          <DialogContent>
            <Form of={form} onSubmit={() => $dialog.submit()}>
              {renderFailure()}
              <Loaded of={loaded}>
                {({ elements, filters }) => (
                  <div class="ui-form">
                    {ELEMENT_MAPPING.map(mapping => renderMapping(mapping, elements))}
                    {filters.length > 0 && (
                      <Field label={text('LIST_ADD_ONS.ICAL_LINK.FILTER')}>
                        <Select
                          value$={filterUuid$}
                          options={[
                            { value: null, title: text('VIEWS.NO_FILTER') },
                            ...filters.map(filter => ({ value: filter.uuid as string | null, title: filter.name })),
                          ]}
                        />
                      </Field>
                    )}
                    <Field label={text('LIST_ADD_ONS.ICAL_LINK.ADDRESS')} hint={text('LIST_ADD_ONS.ICAL_LINK.HINT')}>
                      <CopiedInput value={getAddress()} />
                    </Field>
                    {isOn ? (
                      <div>
                        <Button icon="refresh" onPress={resetLink}>
                          {text('LIST_ADD_ONS.ICAL_LINK.RESET_LINK')}
                        </Button>
                      </div>
                    ) : (
                      <Notice>{text('LIST_ADD_ONS.ICAL_LINK.SAVE_FIRST')}</Notice>
                    )}
                  </div>
                )}
              </Loaded>
            </Form>
            <RemoveAddonRow list$={list$} id={listAddons.ICAL_LINK.id} />
          </DialogContent>
        </>
      )
    }
  },
)

const ofType = (elements: readonly ListElement[], type: string) =>
  elements.filter(element => typeNameOf(element) === type)

declare module '#client/ui' {
  interface Dialogs {
    TavrikICalLinkAddonDialog: typeof TavrikICalLinkAddonDialog
  }
}
