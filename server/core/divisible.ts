/** Actions that were sent together and don't need each other: one that is refused leaves the others alone. */
import { setTimeout as wait } from 'node:timers/promises'
import { chunk } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { log } from '../log'
import type { Acting, Origin, WriteRequest, WriteResult } from './acting'

export interface RefusedPart {
  uuid: string
  error: TavrikError
}

/** They take a tenth of a second. Of more at once, others are heard in between. */
const maxAtOnce = 100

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
  async function actOneByOne(some: typeof asked): Promise<void> {
    const underWay: Promise<void>[] = []
    for (const each of some) {
      const acting = act([each]).catch(error => void refused.push({ uuid: each.uuid, error: readRefusal(error) }))
      underWay.push(acting)
      // A large one is carried out in several steps, and those behind it may need all of them.
      if (!isAboutOne(each)) await acting
    }
    await Promise.all(underWay)
  }
  for (const [number, part] of chunk([...asked], maxAtOnce).entries()) {
    if (number) await wait(1)
    // Together is much quicker, and nearly always goes well.
    await act(part).catch(() => actOneByOne(part))
  }
  return { done, refused }
}
