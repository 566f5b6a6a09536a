/*
 * Composes a plain-text mail from a kind, a receiver and a link, then takes one of two ways: to
 * the SMTP transport or to the front of an in-memory list. The constructor picks the way once,
 * from the settings, and `hasOutbox` tells which one it was.
 */
import type { Settings } from '@server/settings'
import { createTransport } from 'nodemailer'

export type MailKind = 'signIn' | 'verifyEmail' | 'resetPassword'

export interface Mail {
  receiver: string
  subject: string
  text: string
  link: string
  sentMs: number
}

const texts: Record<MailKind, { subject: string; text: string }> = {
  signIn: { subject: 'Your Tavimo sign-in link', text: 'Open this link to sign in to Tavimo:' },
  verifyEmail: { subject: 'Confirm your e-mail address', text: 'Open this link to confirm your address for Tavimo:' },
  resetPassword: { subject: 'Choose a new Tavimo password', text: 'Open this link to choose a new password:' },
}
const closing = 'The link works once, within an hour. If you did not ask for it, you can ignore this mail.'
const keptMails = 200

/**
 * Sends mails, or keeps them for the outbox page when there is no mail server. They stay in memory: their links let
 * people in, and nothing that does is stored as it is.
 */
export class Mailer {
  /** The newest first. */
  readonly outbox: Mail[] = []
  readonly #from: string
  readonly #transport: ReturnType<typeof createTransport> | null

  constructor(settings: Pick<Settings, 'smtp' | 'mailFrom'>) {
    this.#from = settings.mailFrom
    this.#transport = settings.smtp ? createTransport(settings.smtp) : null
  }

  get hasOutbox(): boolean {
    return this.#transport === null
  }

  async send(kind: MailKind, receiver: string, link: string): Promise<void> {
    const { subject, text } = texts[kind]
    const body = `${text}\n\n${link}\n\n${closing}\n`
    if (this.#transport) {
      // The receiver goes in as an object because nodemailer parses a plain string as a list,
      // where a comma would begin a second address.
      await this.#transport.sendMail({ from: this.#from, to: { name: '', address: receiver }, subject, text: body })
      return
    }
    this.outbox.unshift({ receiver, subject, text: body, link, sentMs: Date.now() })
    // Cuts from index 200 on: the 201st mail pushes out the oldest.
    this.outbox.splice(keptMails)
  }

  forget(receiver: string): void {
    const others = this.outbox.filter((mail) => mail.receiver !== receiver)
    // Refills the same array, so that whoever holds `outbox` sees the change.
    this.outbox.splice(0, this.outbox.length, ...others)
  }
}
