import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type SandboxOptions, startSandbox } from '@sandbox/server';
import { freePort } from '@tests/journeys/freePort';
import { startHost } from '@tests/journeys/hostProcess';
import { chromium } from 'playwright';
import { findChromium } from '@/host/systemPrograms.mjs';

/** The built studio without a window, its sandbox, a browser to look at it, and a folder for files. */
export async function startStudio(options?: SandboxOptions) {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
  const sandbox = await startSandbox(options);
  const installation = join(folder, 'installation.json');
  await writeFile(installation, JSON.stringify(sandbox.installation));
  const startedAt = Date.now();
  const host = startHost(['--no-window'], {
    TAVREL_USER_DATA: join(folder, 'user-data'),
    TAVREL_INSTALLATION: installation,
    TAVREL_PORT: String(await freePort()),
  });
  const browser = await chromium.launch({ executablePath: findChromium() });
  async function stop() {
    await browser.close();
    await host.stop();
    await sandbox.stop();
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
  }
  return { folder, sandbox, host, browser, startedAt, stop };
}
