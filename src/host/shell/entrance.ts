import { pageSwitches, type RunningBrowser, startBrowser } from './browser/browserProcess';
import { prepareProfile } from './browser/browserProfile';
import { type Access, createAccess, studioHost } from './server/access';
import { listen, type StudioServer, windowStartPath } from './server/server';
import { removeSystemFrame } from './window/systemFrame';

export interface Entrance {
  access: Access;
  server: StudioServer;
  /** Already starting, unless the studio runs without a window. */
  browser: RunningBrowser | undefined;
  /** Whether the window has no title bar but the page's. */
  isFrameless: Promise<boolean>;
  stop(): Promise<void>;
}

/**
 * The pages' own name and those of the gateway's road lead to whatever port the host got. They do so with any port in
 * the address, so that the window's cookie can reach nobody else.
 */
const mapTo = (port: number) =>
  [studioHost, `*.${studioHost}`].map(name => `MAP ${name} 127.0.0.1:${port}`).join(',');

/**
 * Opens the studio's port and starts its browser at once. A browser takes longer to start than the rest of the host;
 * what it asks for waits until the host serves.
 */
export async function openEntrance(options: {
  /** The browser for the window; without one the studio is served to a browser that the user opens. */
  program: string | undefined;
  profile: string;
  /** Only without a window, where it is part of the pages' origin. */
  port: number;
}): Promise<Entrance> {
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
