/** Starts an installed studio: runs the newest release as its child, and again after an update. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { installFolder } from '../folders';
import { userDataFolder } from '../openHost.mjs';
import { getAppVersion } from './appVersion';
import { isSentToHost, leavesConsole, nodeOf } from './launching';
import { gpuRelaunch, hostScript, openReleases, relaunchExitCode } from './releases';

const { TAVREL_IN_BACKGROUND: isInBackground, ...inherited } = process.env;
const hostArguments = process.argv.slice(2);
if (!isInBackground && leavesConsole(hostArguments)) {
  spawn(process.execPath, process.argv.slice(1), {
    env: { ...inherited, TAVREL_IN_BACKGROUND: '1' },
    detached: true,
    stdio: 'ignore',
    windowsHide: true,
  }).unref();
  process.exit();
}

const shipped = dirname(installFolder);
const environment: NodeJS.ProcessEnv = { ...inherited, TAVREL_RESOURCES: shipped };
// A disk that doesn't answer holds a thread for each question. Node's usual four are soon gone.
environment.UV_THREADPOOL_SIZE ??= '16';
// A downloaded release has no configuration of its own, and would start the practice services.
const installation = [shipped, installFolder]
  .map(folder => join(folder, 'installation.json'))
  .find(existsSync);
if (installation) environment.TAVREL_INSTALLATION ??= installation;
const releases = openReleases(userDataFolder(environment));

let host: ChildProcess | undefined;
let isEnding = false;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    isEnding = true;
    if (isSentToHost()) host?.kill(signal);
  });
}

async function run(resources: string): Promise<number> {
  const output = isInBackground ? 'ignore' : 'inherit';
  host = spawn(nodeOf(resources), [join(resources, hostScript), ...hostArguments], {
    env: { ...environment, TAVREL_RESOURCES: resources },
    // By the last one the host tells its exit code before it kills itself.
    stdio: [output, output, output, 'ipc'],
    windowsHide: true,
    // Detached, or Ctrl+C would reach the studio twice, and it takes the second for "don't wait for the page to save".
    detached: process.platform !== 'win32',
  });
  let told: number | undefined;
  host.on('message', code => {
    told = Number(code);
  });
  try {
    const [code] = await once(host, 'exit');
    return told ?? code ?? 1;
  } catch (error) {
    console.error(error);
    return 1;
  }
}

for (;;) {
  // For a user whose update is worse than what was installed.
  const version = hostArguments.includes('--installed') ? undefined : releases.newerThan(getAppVersion());
  const code = await run(version ? releases.folderOf(version) : shipped);
  if (isEnding || code === 0) process.exit(code);
  if (code === gpuRelaunch.exitCode) hostArguments.push(gpuRelaunch.argument);
  if (code === relaunchExitCode || code === gpuRelaunch.exitCode) continue;
  if (!version || !releases.isOnTrial(version)) process.exit(code);
  console.error(`Version ${version} could not start. The one before takes its place.`);
  releases.giveUp(version);
}
