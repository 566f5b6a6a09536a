/*
 * Renders the mailer's kept mails as HTML articles, in the order of the list, and hands the page
 * to `sendPage`. Subject, receiver, text and link pass through `escapeHtml` on the way.
 */
import type { ServerResponse } from 'node:http'
import type { Mailer } from '@server/accounts/mailer'
import { escapeHtml, sendPage } from '@server/http/pages'

/** The mails that would have been sent, newest first, for a machine without a mail server. */
export function sendOutboxPage(response: ServerResponse, mailer: Mailer): void {
  // The link gets its own button, so it is cut from the text. That leaves four line breaks in a
  // row, which shrink to two.
  const mails = mailer.outbox.map(
    ({ receiver, subject, text, link, sentMs }) => `<article>
<h2>${escapeHtml(subject)}</h2>
<p>To ${escapeHtml(receiver)}, <time>${new Date(sentMs).toLocaleString('en')}</time></p>
<pre>${escapeHtml(text.replace(link, '').replace(/\n{3,}/g, '\n\n'))}</pre>
<a class="button" href="${escapeHtml(link)}">Open the link</a>
</article>`,
  )
  const intro = mails.length
    ? '<p>This server has no mail server set, so its mails wait here. Only this computer can open this page.</p>'
    : '<p>No mails yet. Ask for a sign-in link in the app, and it appears here.</p>'
  sendPage(response, 'Tavimo outbox', `<h1>Outbox</h1>${intro}${mails.join('')}`)
}
