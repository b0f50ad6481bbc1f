import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSandbox } from '@sandbox/server';
import type { TestProject } from 'vitest/node';
import { freePort } from './freePort';
import { startHost } from './hostProcess';

declare module 'vitest' {
  interface ProvidedContext {
    studio: {
      /** POST restarts the host; either way the answer is the address under which it lets a browser in. */
      control: string;
      sandbox: string;
      userData: string;
      /** The configuration that names the sandbox as every outside service. */
      installation: string;
    };
  }
}

/** Starts one built studio and its sandbox for all journeys. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-journeys-'));
  const userData = join(folder, 'user-data');
  const installation = join(folder, 'installation.json');
  const sandbox = await startSandbox();
  await writeFile(installation, JSON.stringify(sandbox.installation));
  const environment = {
    TAVREL_USER_DATA: userData,
    TAVREL_INSTALLATION: installation,
    // Kept over restarts, since it is part of the pages' origin.
    TAVREL_PORT: String(await freePort()),
  };

  let host = startHost(['--no-window'], environment);
  const address = async () => (await host.waitForLine(/^Open the studio/)).replace(/^.*: /, '');
  await address();

  const control = createServer(async (request, response) => {
    if (request.method === 'POST') {
      await host.stop();
      host = startHost(['--no-window'], environment);
    }
    await address().then(
      text => response.end(text),
      error => response.writeHead(500).end(String(error)),
    );
  });
  await new Promise<void>(resolve => control.listen(0, '127.0.0.1', resolve));
  const { port } = control.address() as AddressInfo;
  project.provide('studio', {
    control: `http://127.0.0.1:${port}/`,
    sandbox: sandbox.address,
    userData,
    installation,
  });

  return async () => {
    control.close();
    await host.stop();
    await sandbox.stop();
    await rm(folder, { recursive: true, force: true });
  };
}
