import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startBrowser } from '../browser/browserProcess';
import { runAppleScript, runWithOwner } from './dialogs';

const asMarkup = (text: string) => text.replace(/[&<>]/g, character => `&#${character.charCodeAt(0)};`);

/** Windows and macOS can show a text without a browser. */
export const hasSystemMessages = process.platform === 'win32' || process.platform === 'darwin';

async function showInBrowser(program: string, title: string, text: string): Promise<void> {
  const page = `<!doctype html><meta charset="utf-8"><title>${asMarkup(title)}</title>
    <body style="font:15px/1.7 system-ui;margin:28px;white-space:pre-line">${asMarkup(text)}`;
  const profile = mkdtempSync(join(tmpdir(), 'tavrel-'));
  const address = `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
  try {
    await startBrowser({ program, profile, address, size: { width: 560, height: 380 } }).ended;
  } finally {
    rmSync(profile, { recursive: true, force: true });
  }
}

/** A window with a text and nothing else, for a studio that can't show its own. Answers when the user has closed it. */
export async function showErrorBox(program: string | undefined, title: string, text: string): Promise<void> {
  if (process.platform === 'darwin') {
    await runAppleScript('display alert (item 1 of argv) message (item 2 of argv)', title, text);
  } else if (process.platform === 'win32') {
    const show = '[void][System.Windows.Forms.MessageBox]::Show($o, $env:TEXT, $env:TITLE)';
    await runWithOwner(show, { TITLE: title, TEXT: text });
  } else if (program) {
    await showInBrowser(program, title, text);
  }
}
