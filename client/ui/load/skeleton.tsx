import './load.css'

interface SkeletonProps {
  /** As CSS writes it; without one it is as wide as its place. */
  width?: string
  height?: string
  isRound?: boolean
}

/** Has the size and place of the text that it stands for. */
export const Skeleton = ({ width, height, isRound }: SkeletonProps) => (
  <span
    class="ui-skeleton"
    style={{ width, height: isRound ? width : height, borderRadius: isRound ? '50%' : undefined }}
  />
)

/** Text lines end at different places. */
const widths = ['72%', '90%', '60%', '81%', '69%', '93%', '63%', '78%', '86%', '57%']

/** The shape of a list that is on its way: a mark, a title, a value, a face. */
export const SkeletonRows = ({ count = 6 }: { count?: number }) => (
  <>
    {Array.from({ length: count }, (_, index) => (
      <div key={index} class="ui-skeleton-row">
        <Skeleton width="16px" isRound />
        <span class="ui-skeleton-row__text">
          <Skeleton width={widths[index % widths.length]} />
        </span>
        <Skeleton width="56px" />
        <Skeleton width="20px" isRound />
      </div>
    ))}
  </>
)
