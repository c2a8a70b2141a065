import './file-facts.css'

interface FileFactsProps {
  list?: string | undefined
  size?: string | undefined
  person?: string | null | undefined
  day?: string | undefined
}

/** "22 kB · Mara Lindqvist · Yesterday". Where that has no room the names give way: the day was always what was lost. */
export const FileFacts = ({ list, size, person, day }: FileFactsProps) => (
  <span class="tavrik-file-facts">
    {[list, size, person, day].flatMap((fact, place, all) =>
      fact ? (
        <span key={place} class={fact === list || fact === person ? 'ui-truncate' : undefined} dir="auto">
          {all.slice(0, place).some(Boolean) && ' · '}
          {fact}
        </span>
      ) : (
        []
      ),
    )}
  </span>
)
