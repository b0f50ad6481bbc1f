/*
 * Starts a shell script in the browser's place, which writes its arguments to a file, one on each
 * line. The test then compares the switch names in it.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pageSwitches, startBrowser } from './browserProcess';

test.skipIf(process.platform === 'win32')(
  'the browser, which hears only the last of equal switches, gets each once',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tavrel-browser-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const program = join(folder, 'browser');
    writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/asked'\n`, { mode: 0o755 });
    const size = { width: 1, height: 1 };
    // The script exits once it has written, so the file is complete when `ended` settles.
    await startBrowser({ program, profile: folder, address: 'about:blank', size, switches: pageSwitches() })
      .ended;
    // Values are cut off: `--window-size=1,1` counts as `--window-size`.
    const names = readFileSync(join(folder, 'asked'), 'utf8').match(/^--[^=\n]+/gm) ?? [];
    expect(names).toContain('--disable-features');
    expect(names).toHaveLength(new Set(names).size);
  },
);
