import './catalogue-page.css'
import { component, type Draw, Drawn, ignoreCancel, ObservableValue, text } from '#client/core'
import { Button, Checkbox, Loaded, load, NothingFound, SearchField, Tab, Tabs } from '#client/ui'
import { loadSamples, type Sample, samplesMatching } from './samples'

type Width = 'desktop' | 'mobile'

const tools = [
  { name: 'DebugConnectionDialog', title: 'Connection' },
  { name: 'DebugLogsDialog', title: 'Logs' },
  { name: 'DebugRoutesDialog', title: 'Routes' },
] as const

/** Every piece of the kit in its states, light beside dark, to look at while building and for checks to run over. */
export const CataloguePage = component('tavrikCataloguePage', (_, scope) => {
  const query$ = ObservableValue(new URLSearchParams(location.search).get('search') ?? '')
  const width$ = ObservableValue<Width>('desktop')
  const isRightToLeft$ = ObservableValue(false)
  const samples = load(scope, loadSamples)
  const dialogs = scope.service('TavrikUiDialogService')
  const trySetup = scope.service('appConfig').getInContext('debugPreAppSetup')

  return () => (
    <main class="ui-sheet tavrik-catalogue">
      <header class="ui-bar ui-bar--line">
        <h1 class="ui-bar__title">{text('CATALOGUE.TITLE')}</h1>
        {tools.map(({ name, title }) => (
          <Button key={name} kind="quiet" onPress={() => void dialogs.show(name)}>
            {title}
          </Button>
        ))}
        {trySetup && (
          <Button kind="quiet" onPress={() => void trySetup().catch(ignoreCancel)}>
            First steps
          </Button>
        )}
        <span class="ui-push" />
        <Checkbox value$={isRightToLeft$}>{text('CATALOGUE.RIGHT_TO_LEFT')}</Checkbox>
        <Tabs label={text('CATALOGUE.WIDTH')} value$={width$}>
          <Tab of="desktop">{text('CATALOGUE.DESKTOP')}</Tab>
          <Tab of="mobile">{text('CATALOGUE.PHONE')}</Tab>
        </Tabs>
        <div class="tavrik-catalogue__search">
          <SearchField placeholder={text('CATALOGUE.SEARCH')} value$={query$} />
        </div>
      </header>
      <div class="tavrik-catalogue__samples ui-scroll">
        <Loaded of={samples}>
          {loaded => {
            const found = samplesMatching(loaded, query$.getValue())
            if (!found.length) return <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />
            return found.map(sample => (
              <Piece
                key={sample.title}
                sample={sample}
                width={width$.getValue()}
                isRightToLeft={isRightToLeft$.getValue()}
              />
            ))
          }}
        </Loaded>
      </div>
    </main>
  )
})

interface PieceProps {
  sample: Sample
  width: Width
  isRightToLeft?: boolean
}

export const Piece = ({ sample: { title, states }, width, isRightToLeft }: PieceProps) => (
  <section class="tavrik-catalogue__sample">
    <h2 class="ui-bar__title">{title}</h2>
    {Object.entries(states).map(([name, draw]) => (
      <figure key={name} class={`tavrik-catalogue__state tavrik-catalogue__state--${width}`}>
        <figcaption>{name}</figcaption>
        {(['light', 'dark'] as const).map(theme => (
          <div
            key={theme}
            class={`tavrik-catalogue__frame tavrik-${width} tavrik-${theme}-theme`}
            dir={isRightToLeft ? 'rtl' : undefined}
          >
            <Drawn draw={draw as Draw} />
          </div>
        ))}
      </figure>
    ))}
  </section>
)
