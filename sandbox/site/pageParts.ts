/*
 * Puts the sandbox's pages together from strings of HTML: `section` and `button` make pieces,
 * `page` wraps content into a whole document, and `done` answers the request that a button posts.
 * Of the strings that go in, only a button's action is escaped here; titles, lines and labels
 * count as markup, so callers have to run plain text through `escapeHtml` first.
 */
import { json, type SandboxReply, type SandboxRequest } from '../router';

/**
 * Numeric references need no table of names: an ampersand becomes `&#38;`. Both kinds of quotes
 * are covered, so the result also fits into an attribute's value.
 */
export const escapeHtml = (value: unknown) =>
  String(value).replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`);

export const page = (title: string, content: string, script = ''): SandboxReply => ({
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body: `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { margin: 40px auto; max-width: 640px; padding: 0 20px; font: 15px/1.7 system-ui, sans-serif; color: #222; background: #f6f6f4 }
  h1 { font-size: 22px } h2 { font-size: 15px; margin: 0 0 8px }
  section { margin: 16px 0; padding: 16px 20px; border-radius: 12px; background: #fff }
  code { padding: 2px 8px; border-radius: 6px; background: #eee; font-size: 16px; user-select: all }
  form { display: inline } button { padding: 4px 14px; border: 0; border-radius: 8px; background: #222; color: #fff; font: inherit; cursor: pointer }
  button.quiet { background: #ddd; color: #222 } p { margin: 6px 0 } .hint { color: #777 }
  summary { position: relative; overflow: hidden; padding-right: 150px; white-space: nowrap; text-overflow: ellipsis; cursor: pointer }
  time { position: absolute; right: 0; font-size: 13px; line-height: 2 }
  pre { margin: 4px 0 10px; padding: 10px; overflow: auto; border-radius: 8px; background: #f6f6f4; font-size: 12px }
</style>
<main>${content}</main>
${script}
</html>`,
});

export const button = (action: string, label: string, quiet = false) =>
  `<form method="post" action="/_sandbox/${escapeHtml(action)}"><button${quiet ? ' class="quiet"' : ''}>${label}</button></form>`;

/**
 * Each line gets a `div` of its own, so `empty` shows only for a list without lines; `foot`
 * follows in either case.
 */
export const section = (title: string, lines: string[], empty: string, foot = '') =>
  `<section><h2>${title}</h2>${lines.map(line => `<div>${line}</div>`).join('') || `<p class="hint">${empty}</p>`}${foot}</section>`;

/** A button's road goes back to the page, a test's ends with plain JSON. */
export const done = ({ headers }: SandboxRequest): SandboxReply =>
  headers.accept?.includes('text/html')
    ? { status: 303, headers: { location: '/' } }
    : json({ success: true });
