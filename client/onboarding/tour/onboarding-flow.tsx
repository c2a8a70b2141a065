/**
 * `BaseOnboardingFlow`: shows a newcomer around a list of theirs, one control after the other. Whatever it puts on the page
 * goes with it, however it ends.
 */
import { delay } from 'es-toolkit'
import { mount, type Needs, nameInSentence, ObservableValue, peek, Scope, tavrikIsOnMobile, text } from '#client/core'
import { Icon } from '#client/ui'
import type { List } from '#contract/lists'
import type { SavedView } from '#contract/views'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { viewTypes } from '#shared/views/view-types'
import { ChecklistCard, type TourItem } from './checklist'
import { findAnchor } from './find-anchor'
import type { TourStep } from './open-step'
import { SuccessDialog } from './success'

/** Resolves with the last step, and rejects when people end it before. Phones and tablets only get the list. */
export type BaseOnboardingFlow = (given: { list: List; view?: Pick<SavedView, 'shortId'> }) => Promise<unknown>

declare module '#client/core' {
  interface Services {
    BaseOnboardingFlow: BaseOnboardingFlow
  }
}

/** In milliseconds. */
const [timeForPanel, timeForView] = [250, 750]
/** In tenths of a second. */
const patience = 80

export const flowNeeds = [
  'TavrikUrlService',
  'TavrikUiDialogService',
  'TavrikOnboardingService',
  'openUserInterfaceOnboardingDialog',
  'NavigationDialogService',
  'CollectionService',
  'UserAccessService',
  'ApplicationEventBus',
  'Injector',
] as const

type Values = { listType: string; entryNamePlural: string }
type Step = [selector: string, step: TourStep]
const anchor = (id: string) => `[data-onboarding-anchor-id="${id}"]`
/** What the steps of the views point at. A list that nobody may add to, and that is empty, has none. */
const contentOfViews = [
  '.tavrik-add-item-control',
  '.tavrik-badge',
  anchor('tavrik-table-view:add-entry'),
  '.tavrik-table-view__body-entry-row',
].join()

export function makeOnboardingFlow(needed: Needs<(typeof flowNeeds)[number]>): BaseOnboardingFlow {
  const {
    TavrikUrlService,
    TavrikUiDialogService,
    TavrikOnboardingService,
    CollectionService,
    ApplicationEventBus,
    Injector,
  } = needed
  const openStep = needed.openUserInterfaceOnboardingDialog
  const track = (name: string) => void TavrikOnboardingService.trackEvent({ name }).catch(() => {})

  const openList = ({ list: { shortId: listShortId, name: listName }, view }: Parameters<BaseOnboardingFlow>[0]) =>
    view
      ? TavrikUrlService.goToViewState({ listShortId, listName, viewShortId: view.shortId })
      : TavrikUrlService.goToListState({ listShortId, listName })

  async function take(steps: readonly Step[], scope: Scope): Promise<void> {
    for (const [selector, step] of steps) if (!scope.isEnded) await openStep(selector, step)
  }

  async function showAround(given: Parameters<BaseOnboardingFlow>[0], scope: Scope): Promise<void> {
    const { list } = given
    const values = { listType: list.resourceType ?? 'database', entryNamePlural: nameInSentence(list, 2) }
    const checklist$ = ObservableValue<readonly TourItem[]>([
      { done: true, title: text('IN_APP_ONBOARDING.CREATE_ACCOUNT') },
      { done: true, title: text('IN_APP_ONBOARDING.CREATE_LIST', values) },
      { done: false, title: text('IN_APP_ONBOARDING.MANAGE_LIST', values) },
      { done: false, title: text('IN_APP_ONBOARDING.DISCOVER_NAVIGATION') },
    ])
    const check = (place: number) =>
      checklist$.setValue(peek(checklist$).map((item, index) => (index === place ? { ...item, done: true } : item)))

    needed.NavigationDialogService.setDocked(true)
    await Promise.all([openList(given), delay(timeForPanel)])
    addToPage(scope, 'tavrik-onboarding-backdrop')
    const toggleElement = addToPage(scope, 'tavrik-onboarding-checklist-dialog-toggle')
    toggleElement.setAttribute('keep-dialogs-open-on-click', '')
    mount(scope, toggleElement, <Icon name="help" size="l" />)
    const card = TavrikUiDialogService.createDialog(
      ChecklistCard,
      { onboardingChecklist$: checklist$ },
      { mode: 'dropdown', toggleElement },
    )
    card.open().catch(() => {})
    scope.own(() => void card.submit('onboarding:complete'))

    await delay(timeForView)
    // On a slow computer the list may take longer to open, and its steps would be passed over.
    await findAnchor(contentOfViews, patience)
    // Who may only read or comment would try in vain to move cards and invite others.
    const permissions = ['updateListEntries' as const]
    if (needed.UserAccessService.hasPermissionsInResource({ listId: list.id, permissions })) {
      await take(stepsOfView(CollectionService.getView()?.type, list, values), scope)
      await take(stepsOfBar(values), scope)
    }
    check(2)
    await take(stepsOfNavigation(), scope)
    check(3)
  }

  const flow: BaseOnboardingFlow = async given => {
    if (tavrikIsOnMobile) return openList(given)
    track('in-app-started')
    const scope = new Scope('onboarding flow', Injector.get('PageScope'))
    // People may end it before its first step is there, or between two of them.
    const aborted = new Promise<never>((_, reject) => {
      scope.own(ApplicationEventBus.on('tavrik-onboarding-flow:abort', () => reject()))
    })
    await Promise.race([showAround(given, scope), aborted]).finally(() => scope.end())
    void celebrate(given)
    return undefined
  }

  async function celebrate(given: Parameters<BaseOnboardingFlow>[0]): Promise<void> {
    const wantsMore = await TavrikUiDialogService.show(SuccessDialog, { listName: given.list.name })
    if (!wantsMore) return
    track('in-app-restarted')
    flow(given).catch(() => {})
  }
  return flow
}

function addToPage(scope: Scope, className: string): HTMLElement {
  const element = document.createElement('div')
  element.className = className
  document.body.append(element)
  scope.own(() => element.remove())
  return element
}

function stepsOfView(type: number | undefined, list: List, values: Values): Step[] {
  const add = (selector: string, key: 'KANBAN' | 'LIST' | 'TABLE'): Step => [
    selector,
    {
      event: 'add-entries',
      title: text('IN_APP_ONBOARDING.ADD_ENTRIES', values),
      text: text(`IN_APP_ONBOARDING.ADD_ENTRIES_DESCRIPTION_${key}`),
    },
  ]
  const drag: Step = [
    '.tavrik-badge',
    {
      event: 'drag-and-drop',
      title: text('DRAG_AND_DROP'),
      text: text('IN_APP_ONBOARDING.DRAG_AND_DROP_DESCRIPTION'),
      image: 'drag-and-drop',
    },
  ]
  const details = (selector: string): Step => [
    selector,
    {
      event: 'add-entry-details',
      title: text('IN_APP_ONBOARDING.ADD_DETAILS_TO_ENTRIES'),
      text: text(
        isListSomeKindOfTaskList(list)
          ? 'IN_APP_ONBOARDING.ADD_DETAILS_TO_TASKS_DESCRIPTION'
          : 'IN_APP_ONBOARDING.ADD_DETAILS_TO_ENTRIES_DESCRIPTION',
      ),
    },
  ]
  switch (type) {
    case viewTypes.KANBAN:
      return [add('.tavrik-add-item-control', 'KANBAN'), drag, details('.tavrik-badge')]
    case viewTypes.LIST:
      return [add('.tavrik-add-item-control', 'LIST'), drag, details('.tavrik-badge')]
    case viewTypes.TABLE:
      return [add(anchor('tavrik-table-view:add-entry'), 'TABLE'), details('.tavrik-table-view__body-entry-row')]
    default:
      return []
  }
}

const stepsOfBar = (values: Values): Step[] => [
  [
    `${anchor('tavrik-navigation-bar:list-views')} > [role=tablist]`,
    {
      event: 'switch-views',
      title: text('IN_APP_ONBOARDING.CREATE_AND_SWITCH_VIEWS'),
      text: text('IN_APP_ONBOARDING.CREATE_AND_SWITCH_VIEWS_DESCRIPTION', values),
      image: 'switch-views',
    },
  ],
  [
    anchor('tavrik-navigation-bar:list-users'),
    {
      event: 'invite-users',
      title: text('IN_APP_ONBOARDING.INVITE_USERS'),
      text: text('IN_APP_ONBOARDING.INVITE_USERS_DESCRIPTION', values),
    },
  ],
]

const stepsOfNavigation = (): Step[] => [
  [
    anchor('tavrik-navigation:create-resource'),
    {
      event: 'navigation-create-button',
      title: text('IN_APP_ONBOARDING.NAVIGATION_CREATE_BUTTON_TITLE'),
      text: text('IN_APP_ONBOARDING.NAVIGATION_CREATE_BUTTON_TEXT'),
    },
  ],
  [
    anchor('tavrik-navigation:chats'),
    {
      event: 'navigation-chats-button',
      title: text('CHATS'),
      text: text('IN_APP_ONBOARDING.NAVIGATION_CHAT_BUTTON_TEXT'),
    },
  ],
  [
    anchor('tavrik-navigation-resource-tree:organization'),
    {
      event: 'navigation-organization',
      title: text('IN_APP_ONBOARDING.NAVIGATION_ORGANIZATION_TITLE'),
      text: text('IN_APP_ONBOARDING.NAVIGATION_ORGANIZATION_TEXT'),
    },
  ],
]
