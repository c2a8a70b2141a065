/**
 * The mails that wait for the mail server. One leaves this table when the server has taken it over, when there is no such
 * mailbox, or after days of trying, and the log names everybody who got none.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { createTransport, type Transporter } from 'nodemailer'
import { log, logText } from '../log'
import type { Runtime } from '../runtime'
import { describe, judgeFailure, type MailError, maxRetryMs, pauseAfterRefusal, pauseOfServer } from './failures'
import type { Installation } from './installation'
import type { Mail } from './mailer.service'
import { openSeal } from './sealed'

/** Providers allow few at a time, and whoever comes with more is shut out. */
const maxConnections = 2
/** In milliseconds. Timers stand still while a machine sleeps. */
const maxSleepMs = 60_000
const repeatTroubleAfter = 60 * 60_000
const maxFarewellMs = 3000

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
  const senderAddress = /<(.*)>/.exec(sender)?.[1] ?? sender
  const { hostname } = new URL(address)
  const { seal, unseal } = openSeal(runtime.folder)
  const underway = new Set<number>()
  /** Not struck out yet: on a full disk that takes until there is room again. */
  const delivered = new Set<number>()
  let timer: NodeJS.Timeout | undefined
  let working: Promise<void> | undefined
  /** Since the server took the last mail. */
  let failedRounds = 0
  let troubleToldAt = Number.NEGATIVE_INFINITY
  let isEnded = false

  const connect = () =>
    createTransport({ url: smtp, pool: true, maxConnections, name: hostname, connectionTimeout: 30_000 })

  const findNext = () =>
    (
      database
        .prepare('SELECT * FROM mailOutbox WHERE due_at <= ? ORDER BY due_at, id LIMIT ?')
        .all(Date.now(), underway.size + delivered.size + 1) as unknown as WaitingMail[]
    ).find(({ id }) => !underway.has(id) && !delivered.has(id))
  const write = (change: () => unknown) => runtime.writeAs({})(() => ({ result: void change() }))
  const remove = (id: number) => write(() => database.prepare('DELETE FROM mailOutbox WHERE id = ?').run(id))
  const postpone = (id: number, pause: number, refusals: number) =>
    write(() =>
      database
        .prepare('UPDATE mailOutbox SET due_at = ?, refusals = ? WHERE id = ?')
        .run(Date.now() + pause, refusals, id),
    )
  async function strikeOut(): Promise<void> {
    for (const id of delivered) {
      await remove(id)
      delivered.delete(id)
    }
  }

  function tellTrouble(error: MailError): void {
    if (performance.now() - troubleToldAt < repeatTroubleAfter) return
    troubleToldAt = performance.now()
    logText(`Mails wait, since the mail server does not take them: ${describe(error)}`)
  }
  function tellRelief(): void {
    if (troubleToldAt > Number.NEGATIVE_INFINITY) logText('The mail server takes mails again')
    troubleToldAt = Number.NEGATIVE_INFINITY
  }

  /** Says whether the server answered about this mail, and so may take others. */
  async function takeBack({ id, recipient, created_at, refusals }: WaitingMail, error: MailError): Promise<boolean> {
    const failure = judgeFailure(error, senderAddress)
    if (failure === 'recipient' || Date.now() - created_at > maxRetryMs) {
      logText(`A mail to ${recipient} was given up: ${describe(error)}`)
      await remove(id)
    } else if (failure === 'mail') {
      if (!refusals) logText(`A mail to ${recipient} is tried again later: ${describe(error)}`)
      await postpone(id, pauseAfterRefusal(refusals + 1), refusals + 1)
    } else {
      // Behind all others: should it be the mail itself that breaks the connection, it holds up nobody.
      await postpone(id, 0, refusals)
    }
    return failure !== 'server'
  }

  function readLetter(mail: string): Omit<Mail, 'to'> {
    try {
      return JSON.parse(unseal(mail))
    } catch {
      const given = { code: 'EENVELOPE', command: 'API' }
      throw Object.assign(new Error('The file mails.key in the data folder is another one by now'), given)
    }
  }

  async function deliver(transport: Transporter, { id, recipient, mail }: WaitingMail): Promise<void> {
    const { unsubscribeAt, ...letter } = readLetter(mail)
    await transport.sendMail({
      ...letter,
      from: sender,
      to: recipient,
      // Absence notes answer only what people write.
      headers: { 'auto-submitted': 'auto-generated' },
      ...(unsubscribeAt && { list: { unsubscribe: unsubscribeAt } }),
    })
    delivered.add(id)
  }

  /** One mail after the other, until none is due or the server takes no more. */
  async function deliverAll(transport: Transporter): Promise<{ answered: number; trouble?: MailError }> {
    let answered = 0
    for (let next = findNext(); next && !isEnded; next = findNext()) {
      const waiting = next
      underway.add(waiting.id)
      try {
        const error = await deliver(transport, waiting).then(
          () => undefined,
          (error: MailError) => error,
        )
        if (!error) await strikeOut()
        else if (isEnded) break
        else if (!(await takeBack(waiting, error))) return { answered, trouble: error }
        answered++
      } catch (error) {
        // The database takes nothing: the disk may be full.
        if (!isEnded) log('The mails that wait', error)
        return { answered: 0, trouble: error as Error }
      } finally {
        underway.delete(waiting.id)
      }
    }
    return { answered }
  }

  async function work(): Promise<void> {
    const transport = connect()
    const lanes = await Promise.all(Array.from({ length: maxConnections }, () => deliverAll(transport)))
    transport.close()
    // A connection more than the server admits is no trouble: the other one goes on.
    const trouble = lanes.every(({ answered }) => answered === 0) && lanes.find(({ trouble }) => trouble)?.trouble
    failedRounds = trouble ? failedRounds + 1 : 0
    if (trouble) tellTrouble(trouble)
    else if (lanes.some(({ answered }) => answered)) tellRelief()
  }

  function sleep(time: number): void {
    clearTimeout(timer)
    if (!isEnded) timer = setTimeout(wake, Math.min(Math.max(time, 0), maxSleepMs))
  }
  function wake(): void {
    if (working || isEnded) return
    working = work().finally(() => {
      working = undefined
      if (isEnded) return
      const { due } = database.prepare('SELECT min(due_at) AS due FROM mailOutbox').get() as { due: number | null }
      if (due !== null) sleep(failedRounds ? pauseOfServer(failedRounds) : due - Date.now())
    })
  }

  /** Wrong settings are told at once, and not when somebody waits for a mail. */
  async function check(): Promise<void> {
    const transport = connect()
    await transport.verify().catch(error => {
      if (!isEnded) tellTrouble(error)
    })
    transport.close()
  }
  if (findNext()) wake()
  else
    working = check().finally(() => {
      working = undefined
      wake()
    })

  runtime.own(async () => {
    isEnded = true
    clearTimeout(timer)
    // What is on its way would otherwise arrive twice.
    const patience = new AbortController()
    await Promise.race([working, wait(maxFarewellMs, undefined, patience).catch(() => {})])
    patience.abort()
  })

  return {
    add({ to, ...letter }) {
      const now = Date.now()
      const mail = seal(JSON.stringify({ ...letter, messageId: `<${randomUUID()}@${hostname}>` }))
      database
        .prepare('INSERT INTO mailOutbox (recipient, mail, created_at, due_at) VALUES (?, ?, ?, ?)')
        .run(to, mail, now, now)
      if (!failedRounds) sleep(0)
    },
    isHeldUp: () => failedRounds > 0,
  }
}
