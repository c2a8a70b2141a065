/** What the home screen and that of a folder are made of: a sheet with a search, and sections of cards. */
import './frame.css'
import type { ComponentChildren } from 'preact'
import { component, ObservableValue, tavrikIsOnMobilePhone, text } from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Count, Icon, ScrollPane, SearchField, Skeleton } from '#client/ui'

interface FrameProps {
  /** Under it the screen is scrolled to the same place when people come back. */
  name: string
  query$: ObservableValue<string>
  /** Without it there is nothing to search yet. */
  searchLabel?: string
  tools?: ComponentChildren
  /** Stands above everything, on phones also above the search. */
  lead?: ComponentChildren
  children: ComponentChildren
}

export function Frame({ name, query$, searchLabel, tools, lead, children }: FrameProps) {
  const search = searchLabel && (
    <div class="tavrik-workspaces__search">
      <SearchField value$={query$} placeholder={searchLabel} />
    </div>
  )
  return (
    <main class="ui-sheet">
      <NavigationBar hasLine>
        {!tavrikIsOnMobilePhone && search}
        {tools}
      </NavigationBar>
      <ScrollPane class="tavrik-workspaces ui-scroll" axis="y" isPrimary={name}>
        <div class="tavrik-workspaces__column">
          {lead}
          {tavrikIsOnMobilePhone && search}
          {children}
        </div>
      </ScrollPane>
    </main>
  )
}

interface SectionProps {
  /** The words of the heading, or a link. */
  title: ComponentChildren
  /** Behind the heading. */
  more?: ComponentChildren
  class?: string
  id?: string
  children: ComponentChildren
}

export const Section = ({ title, more, children, id, class: added = '' }: SectionProps) => (
  <section class={`tavrik-workspaces__section ${added}`} id={id}>
    <div class="tavrik-workspaces__heading">
      <h2>{title}</h2>
      {more}
    </div>
    {children}
  </section>
)

export const cardsClass = 'tavrik-workspaces__cards'

interface FoldingSectionProps extends Pick<SectionProps, 'more' | 'children'> {
  title: string
  count?: number
  /** While it is set the section is open: a search hides none of what it finds. */
  staysOpen?: boolean
}

export const FoldingSection = component<FoldingSectionProps>(
  'tavrikFoldingSection',
  ({ title$, count$, more$, children$, staysOpen$ }) => {
    const isOpen$ = ObservableValue(true)
    return () => {
      const isOpen = isOpen$.getValue() || Boolean(staysOpen$.getValue())
      const count = count$.getValue()
      const toggle = (
        <button type="button" aria-expanded={isOpen} onClick={() => isOpen$.setValue(!isOpen)}>
          {title$.getValue()} {count ? <Count value={count} /> : null}
          <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
        </button>
      )
      return (
        <Section title={toggle} more={more$.getValue()}>
          {isOpen && children$.getValue()}
        </Section>
      )
    }
  },
)

/** In the size and place of the sections that are on their way. */
export const SkeletonSections = ({ counts = [3, 4] }: { counts?: readonly number[] }) =>
  counts.map(count => (
    <div key={count} class="tavrik-workspaces__section">
      <div class="tavrik-workspaces__heading">
        <Skeleton width="120px" />
      </div>
      <SkeletonCards count={count} />
    </div>
  ))

export const SkeletonCards = ({ count }: { count: number }) => (
  <div class={cardsClass}>
    {Array.from({ length: count }, (_, index) => (
      <div key={index} class="tavrik-workspaces__skeleton">
        <Skeleton width="28px" height="28px" />
        <Skeleton width={index % 2 ? '40%' : '55%'} />
      </div>
    ))}
  </div>
)

/** The last card of a section: adds one to it. */
export const CreateCard = ({ label, onPress }: { label: string; onPress: () => void }) => (
  <button type="button" class="tavrik-workspaces__create" aria-label={label} onClick={onPress}>
    <span class="tavrik-workspaces__plus">
      <Icon name="plus" />
    </span>
    {text('BUTTONS.CREATE')}
  </button>
)
