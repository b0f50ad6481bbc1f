import { withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { pageSwitches, type RunningBrowser, startBrowser } from './browser/browserProcess';
import { prepareProfile } from './browser/browserProfile';
import { type Access, createAccess, studioHost } from './server/access';
import { listen, type StudioServer, windowStartPath } from './server/server';
import { removeSystemFrame } from './window/systemFrame';

const log = createLog('shell');

/** Longer than a browser takes to start. */
const answerMs = 15_000;

export interface Entrance {
  access: Access;
  server: StudioServer;
  /** Already starting, unless the studio runs without a window. */
  browser: RunningBrowser | undefined;
  /** Whether the window has no title bar but the page's. */
  isFrameless: Promise<boolean>;
  /** Why there is no window, though one was wanted. */
  silence?: string;
  stop(): Promise<void>;
}

interface EntranceOptions {
  /** The browser for the window; without one the studio is served to a browser that the user opens. */
  program: string | undefined;
  profile: string;
  /** Given only without a window, where the port is part of the pages' origin. */
  port: number;
}

/**
 * The pages' own name and those of the gateway's road lead to whatever port the host got. They do so with any port in
 * the address, so that the window's cookie can reach nobody else.
 */
const mapTo = (port: number) =>
  [studioHost, `*.${studioHost}`].map(name => `MAP ${name} 127.0.0.1:${port}`).join(',');

/** Why a browser doesn't answer: some start themselves anew without the pipes, and some companies forbid those. */
async function silenceOf({ pipe, ended }: RunningBrowser): Promise<string | undefined> {
  const answered = pipe.send('Browser.getVersion').then(
    () => undefined,
    async () => (await ended) ?? 'it ended by itself',
  );
  return withTimeout(answered, answerMs, 'it does not answer').catch(errorMessage);
}

/**
 * Opens the studio's port and starts its browser. What that asks for waits until the host serves. One that can't be
 * talked to is tried once more; then the studio is served as if no window was wanted.
 */
export async function openEntrance(options: EntranceOptions): Promise<Entrance> {
  let silence: string | undefined;
  for (let tries = options.program ? 2 : 0; tries > 0; tries--) {
    const entrance = await openOnce(options);
    silence = entrance.browser && (await silenceOf(entrance.browser));
    if (!silence) return entrance;
    log.warn('The browser opened no window for the studio:', silence);
    await entrance.stop();
  }
  return { ...(await openOnce({ ...options, program: undefined })), silence };
}

async function openOnce(options: EntranceOptions): Promise<Entrance> {
  const { program, profile, port } = options;
  if (program) prepareProfile(profile);
  const access = createAccess(program ? studioHost : `${studioHost}:${port}`);
  const server = await listen(program ? 0 : port);
  const browser =
    program === undefined
      ? undefined
      : startBrowser({
          program,
          profile,
          address: access.origin + windowStartPath,
          size: { width: 1400, height: 900 },
          switches: [`--host-resolver-rules=${mapTo(server.port)}`, ...pageSwitches()],
        });
  return {
    access,
    server,
    browser,
    isFrameless: browser ? removeSystemFrame(browser.pid) : Promise.resolve(false),
    async stop() {
      await browser?.stop();
      await server.stop();
    },
  };
}
