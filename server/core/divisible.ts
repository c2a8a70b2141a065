/** Actions that were sent together and don't need each other: one that is refused leaves the others alone. */
import { TavrikError } from '#shared/errors/errors'
import { log } from '../log'
import type { Acting, Origin, WriteRequest, WriteResult } from './acting'

export interface RefusedPart {
  uuid: string
  error: TavrikError
}

/** Whoever names a record changes little, so these can share a commit. */
const isAboutOne = ({ identifiers }: WriteRequest) => Object.hasOwn(identifiers as object, 'uuid')

function readRefusal(error: unknown): TavrikError {
  if (!(error instanceof TavrikError)) log('One of several actions failed', error)
  return TavrikError.from(error)
}

export async function actDivisibly(
  { actTogether }: Pick<Acting, 'actTogether'>,
  origin: Origin,
  asked: readonly (WriteRequest & { uuid: string })[],
): Promise<{ done: WriteResult[]; refused: RefusedPart[] }> {
  const done: WriteResult[] = []
  const refused: RefusedPart[] = []
  const act = (some: readonly (WriteRequest & { uuid: string })[]) =>
    actTogether(origin, some).then(made => void done.push(...made))
  try {
    // That is much quicker, and nearly always goes well.
    await act(asked)
  } catch {
    const underWay: Promise<void>[] = []
    for (const each of asked) {
      const acting = act([each]).catch(error => void refused.push({ uuid: each.uuid, error: readRefusal(error) }))
      underWay.push(acting)
      // A large one is carried out in several steps, and those behind it may need all of them.
      if (!isAboutOne(each)) await acting
    }
    await Promise.all(underWay)
  }
  return { done, refused }
}
