/**
 * The mails that wait for the mail server. One leaves this table when the server has taken it over, when there is no such
 * mailbox, or after days of trying, and the log names everybody who got none.
 */
import { createTransport, type Transporter } from 'nodemailer'
import { logText } from '../log'
import type { Runtime } from '../runtime'
import { defineWorker, type Job, Postponed, type Working } from '../worker'
import { describe, judgeFailure, type MailError, maxRetryMs, pauseAfterRefusal, pauseOfServer } from './failures'
import type { Installation } from './installation'
import type { Mail } from './mailer.service'
import { makeMessageId } from './message-ids'
import { openSeal } from './sealed'

/** Providers allow few at a time, and whoever comes with more is shut out. */
const maxConnections = 2
/** Of more, every other one that leaves is the newest: a new password doesn't wait behind all invitations. */
const shortQueue = 10
/** In milliseconds. */
const repeatTroubleAfter = 60 * 60_000
/** Some mail servers look at a mail for long before they take it. What is on its way would otherwise arrive twice. */
const farewellMs = 40_000

interface WaitingMail {
  id: number
  recipient: string
  mail: string
  created_at: number
  refusals: number
}

export interface Outbox {
  add(mail: Mail): void
  /** The mail server took nothing when it was asked last. */
  isHeldUp(): boolean
}

export function openOutbox(runtime: Runtime, smtp: string, { sender, address = '' }: Installation): Outbox {
  const { database } = runtime
  const senderAddress = /<([^<>]*)>/.exec(sender)?.[1] ?? sender
  const { hostname } = new URL(address)
  const { seal, unseal } = openSeal(runtime.folder)
  let connection: Transporter | undefined
  let isNewestsTurn = false
  /** Wrong settings are told at once, and not when somebody waits for a mail. */
  let isChecked = false
  let troubleToldAt = Number.NEGATIVE_INFINITY

  const connect = () =>
    createTransport({ url: smtp, pool: true, maxConnections, name: hostname, connectionTimeout: 30_000 })
  function disconnect(): void {
    connection?.close()
    connection = undefined
  }
  runtime.own(disconnect)

  function findNext(others: readonly unknown[]): WaitingMail[] {
    const due = 'FROM mailOutbox WHERE due_at <= ? AND id NOT IN (SELECT value FROM json_each(?))'
    const asked = [Date.now(), JSON.stringify(others)] as const
    const waiting = database.prepare(`SELECT id ${due} LIMIT ${shortQueue + 1}`).all(...asked)
    isNewestsTurn = waiting.length > shortQueue && !isNewestsTurn
    const order = isNewestsTurn ? 'id DESC' : 'due_at, id'
    return database.prepare(`SELECT * ${due} ORDER BY ${order} LIMIT 1`).all(...asked) as unknown as WaitingMail[]
  }
  function findNextTime(): number | undefined {
    const { due } = database.prepare('SELECT min(due_at) AS due FROM mailOutbox WHERE due_at > ?').get(Date.now()) as {
      due: number | null
    }
    return due ?? undefined
  }
  const remove = (id: number) => database.prepare('DELETE FROM mailOutbox WHERE id = ?').run(id)
  const postpone = (id: number, pause: number, refusals: number) =>
    database
      .prepare('UPDATE mailOutbox SET due_at = ?, refusals = ? WHERE id = ?')
      .run(Date.now() + pause, refusals, id)

  function tellTrouble(error: MailError): void {
    if (performance.now() - troubleToldAt < repeatTroubleAfter) return
    troubleToldAt = performance.now()
    logText(`Mails wait, since the mail server does not take them: ${describe(error)}`)
  }
  function tellRelief(): void {
    if (troubleToldAt > Number.NEGATIVE_INFINITY) logText('The mail server takes mails again')
    troubleToldAt = Number.NEGATIVE_INFINITY
  }

  /** Answers with what to write down about it. */
  async function takeBack(
    { id, recipient, created_at, refusals }: WaitingMail,
    error: MailError,
    { isAlone }: Working,
  ): Promise<() => unknown> {
    const failure = judgeFailure(error, senderAddress)
    if (failure === 'recipient' || Date.now() - created_at > maxRetryMs) {
      logText(`A mail to ${recipient} was given up: ${describe(error)}`)
      return () => remove(id)
    }
    if (failure === 'mail') {
      if (!refusals) logText(`A mail to ${recipient} is tried again later: ${describe(error)}`)
      return () => postpone(id, pauseAfterRefusal(refusals + 1), refusals + 1)
    }
    // A connection more than the server admits is no trouble: the other one goes on.
    if (isAlone()) tellTrouble(error)
    // Behind all others: should it be the mail itself that breaks the connection, it holds up nobody.
    await runtime.writeAs({})(() => ({ result: postpone(id, 0, refusals) }))
    throw new Postponed(pauseOfServer, { forAll: true })
  }

  function readLetter(mail: string): Omit<Mail, 'to'> {
    try {
      return JSON.parse(unseal(mail))
    } catch {
      const given = { code: 'EENVELOPE', command: 'API' }
      throw Object.assign(new Error('The file mails.key in the data folder is another one by now'), given)
    }
  }

  async function deliver(transport: Transporter, { recipient, mail }: WaitingMail): Promise<void> {
    const { unsubscribeAt, ...letter } = readLetter(mail)
    await transport.sendMail({
      ...letter,
      from: sender,
      to: recipient,
      // Absence notes answer only what people write.
      headers: { 'auto-submitted': 'auto-generated' },
      ...(unsubscribeAt && { list: { unsubscribe: unsubscribeAt } }),
    })
  }

  const worker = defineWorker<Job & { waiting?: WaitingMail }>({
    about: 'The mails that wait',
    lanes: maxConnections,
    farewellMs,
    next(_, { others }) {
      const [waiting] = findNext(others)
      if (waiting) return [{ key: waiting.id, waiting }]
      return isChecked ? [{ key: 'later', at: findNextTime() ?? Number.POSITIVE_INFINITY }] : [{ key: 'check' }]
    },
    async work({ waiting }, working) {
      isChecked = true
      connection ??= connect()
      if (!waiting) {
        await connection.verify().catch(error => {
          if (!working.signal.aborted) tellTrouble(error)
        })
        return undefined
      }
      const error = await deliver(connection, waiting).then(
        () => undefined,
        (error: MailError) => error,
      )
      if (error) return takeBack(waiting, error, working)
      tellRelief()
      return () => remove(waiting.id)
    },
    onIdle: disconnect,
  })(runtime)

  return {
    add({ to, ...letter }) {
      const now = Date.now()
      const mail = seal(JSON.stringify({ ...letter, messageId: makeMessageId({ address }) }))
      database
        .prepare('INSERT INTO mailOutbox (recipient, mail, created_at, due_at) VALUES (?, ?, ?, ?)')
        .run(to, mail, now, now)
      worker.wake()
    },
    isHeldUp: worker.isHeldUp,
  }
}
