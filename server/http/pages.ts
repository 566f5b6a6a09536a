/*
 * Puts a whole HTML page together as one string and sends it with status 200. The style is shared,
 * the title is escaped here, and content and script go in as they are, so callers have to escape
 * any text within them first. A fresh nonce joins the inline style and script to the policy in the
 * header.
 */
import { randomBytes } from 'node:crypto'
import type { ServerResponse } from 'node:http'

/**
 * Light mode only sets the variables anew, so colours that should follow it have to use them. The
 * policy admits this block by its nonce, but no style attributes in the content.
 */
const style = `
:root { color-scheme: dark light; --back: #101014; --card: #1b1b22; --ink: #f4f4f8; --soft: #a6a6b4; --line: #32323e;
  --accent: #3969ff }
@media (prefers-color-scheme: light) { :root { --back: #f5f5f9; --card: #fff; --ink: #16161c; --soft: #62626f;
  --line: #dcdce6 } }
* { box-sizing: border-box } body { margin: 0; padding: 24px 16px; background: var(--back); color: var(--ink);
  font: 16px/1.5 system-ui, sans-serif }
main { max-width: 520px; margin: 0 auto; display: grid; gap: 16px } h1 { font-size: 22px; line-height: 1.3; margin: 0 }
p { margin: 0; color: var(--soft) } form, article { display: grid; gap: 12px; padding: 20px; background: var(--card);
  border: 1px solid var(--line); border-radius: 16px } label { display: grid; gap: 4px; font-size: 14px }
input { font: inherit; padding: 10px 12px; border: 1px solid var(--line); border-radius: 10px; background: var(--back);
  color: inherit } button, .button { font: inherit; font-weight: 600; padding: 11px 16px; border: 0; border-radius: 10px;
  background: var(--accent); color: #fff; cursor: pointer; text-align: center; text-decoration: none }
button.quiet { background: none; color: inherit; border: 1px solid var(--line) }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px } pre { white-space: pre-wrap;
  overflow-wrap: anywhere; margin: 0; font: 14px/1.5 system-ui, sans-serif; color: var(--soft) }
article h2 { font-size: 16px; margin: 0 } [role=alert]:empty { display: none } [role=alert] { color: #ff6b7a }
`

/**
 * One pass over the text, so the ampersands it writes are not escaped again: < becomes &#60; and a
 * double quote &#34;.
 */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

/** A small page of the server's own, outside the app. */
export function sendPage(response: ServerResponse, title: string, content: string, script = ''): void {
  // It has to be the same in header and tags, and new for each response.
  const nonce = randomBytes(16).toString('base64')
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'content-security-policy': `default-src 'none'; style-src 'nonce-${nonce}'; script-src 'nonce-${nonce}'; connect-src 'self'; form-action 'self'; base-uri 'none'; frame-ancestors 'none'`,
  })
  // The script must not contain its own closing tag, which would end it early.
  response.end(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<style nonce="${nonce}">${style}</style>
<main>${content}</main>
${script ? `<script nonce="${nonce}">${script}</script>` : ''}
</html>`)
}
