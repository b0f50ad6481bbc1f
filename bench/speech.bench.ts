/** A key press in a script of 20,000 characters with 50 voices, and one in the bare editor kit with the same text. */

import { chromium, type Page } from 'playwright';
import { findChromium } from '../scripts/system-programs.mjs';
import { serveBuiltPage } from './builtPage';
import { timeTyping } from './keyPresses';
import { measureInTurns, printVerdict } from './measure';

const editors = await serveBuiltPage('speech.page.html');
const browser = await chromium.launch({ executablePath: findChromium() });

async function openEditor(search: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(editors.address + search);
  await page.getByRole('textbox', { name: '配音文案' }).click();
  return page;
}

try {
  const script = await openEditor('');
  const bare = await openEditor('?bare');
  const { ours, theirs, ratio } = await measureInTurns(
    () => timeTyping(script),
    () => timeTyping(bare),
  );
  printVerdict(
    `speech: key press to paint in a script of 20,000 characters with 50 voices: ${ratio.toFixed(2)} × the bare ` +
      `editor kit (limit 1.5; ${ours.toFixed(1)} ms, ${theirs.toFixed(1)} ms at the 95th percentile)`,
    ratio <= 1.5,
  );
} finally {
  await browser.close();
  await editors.stop();
}
