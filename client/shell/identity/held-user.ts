/**
 * Who works on this page, and with which token.
 * Always true: the page adopts another person only through a sign-in of its own. What happens elsewhere is reported,
 * since all that is on the screen belongs to the one before.
 */
import { type Needs, ObservableValue, peek } from '#client/core'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'

export type OutsideChange =
  | { is: 'signed-out' }
  | { is: 'locked' }
  | { is: 'signed-in'; user: User }
  | { is: 'other-user'; user: User; previous: User }

interface SignInContext extends Needs<'TavrikStore'> {
  /** Published lists are shown to everybody alike. */
  isPublicHost: boolean
  /** Signs in where the store has forgotten its token, or could not learn whose it is. */
  findSpareToken(): string | null
  onSignIn(user: User): void
  onOutsideChange(change: OutsideChange): void
}

/** The server knows nobody by this token. Who has only given the password of a list holds one, and is nobody. */
export const isRefusal = (error: unknown): boolean =>
  ['UNAUTHENTICATED', 'SESSION_EXPIRED', 'FORBIDDEN'].includes(TavrikError.from(error).key)

export type HeldUser = ReturnType<typeof holdUser>

export function holdUser({ TavrikStore, isPublicHost, findSpareToken, onSignIn, onOutsideChange }: SignInContext) {
  const user$ = ObservableValue<User | null>(null)
  const token$ = ObservableValue(isPublicHost ? null : TavrikStore.accessToken().get())
  let pending: Promise<User | null> | undefined
  let ownOperations = 0
  let isKnown = false
  /** Why it is not known yet whether anybody is signed in. */
  let failure: TavrikError | undefined

  function adopt(user: User | null): User | null {
    const before = peek(user$)
    if (user) failure = undefined
    user$.setValue(user)
    if (user && user.id !== before?.id) onSignIn(user)
    return user
  }

  /** The store tells of a change before it answers, so whatever it tells meanwhile is this page's doing. */
  async function asOwn<T>(operation: () => Promise<T>): Promise<T> {
    ownOperations++
    try {
      return await operation()
    } finally {
      ownOperations--
    }
  }

  async function findUser(): Promise<User | null> {
    if (TavrikStore.accessToken().get()) return TavrikStore.currentUser().load()
    const token = isKnown ? null : findSpareToken()
    return token ? TavrikStore.loginViaToken({ token }) : null
  }

  async function resolve(): Promise<User | null> {
    let failed: TavrikError | undefined
    const user = await asOwn(findUser).catch(error => {
      if (isRefusal(error)) return null
      console.error('updateCurrentUser', error)
      failed = TavrikError.from(error)
      return null
    })
    isKnown ||= !failed
    failure = isKnown ? undefined : failed
    pending = undefined
    return adopt(user)
  }

  function update(given: { user?: User | null } = {}): Promise<User | null> {
    if (isPublicHost) return Promise.resolve(null)
    const { user } = given
    if (user !== undefined) return pending ? pending.then(() => adopt(user)) : Promise.resolve(adopt(user))
    pending ??= resolve()
    return pending
  }

  TavrikStore.currentUser().subscribe(user => {
    const previous = peek(user$)
    // Of a sign-out the token tells.
    if (isPublicHost || !user) return
    if (ownOperations || previous?.id === user.id) void update({ user })
    else onOutsideChange(previous ? { is: 'other-user', user, previous } : { is: 'signed-in', user })
  })
  TavrikStore.accessToken().subscribe(token => {
    // A store that takes over says only that something may have changed.
    if (token === undefined) return
    const hadToken = Boolean(peek(token$))
    token$.setValue(token)
    if (token || !hadToken || ownOperations) return
    onOutsideChange(peek(user$) ? { is: 'signed-out' } : { is: 'locked' })
  })

  return {
    user$: user$.readOnly(),
    token$: token$.readOnly(),
    update,
    asOwn,
    findFailure: () => failure,
    isChanging: () => ownOperations > 0,
    async signIn(operation: () => Promise<User>): Promise<User> {
      const user = await asOwn(operation)
      // The store tells nothing of somebody whom it knew already.
      if (peek(user$)?.id !== user.id) await update({ user })
      return user
    },
  }
}
