// Plain JavaScript: `npm start` asks for an open studio before anything is installed.
import { createHash } from 'node:crypto';
import { connect } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

/** @typedef {Record<string, string | undefined>} Environment */

/** Where the system keeps what applications store for a user. @param {Environment} environment */
function applicationData(environment) {
  if (process.platform === 'win32') return environment.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return environment.XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** Work from the source tree keeps its data apart from that of the installed application. */
export function userDataFolder(environment = /** @type {Environment} */ (process.env)) {
  const name = environment.TAVREL_RESOURCES !== undefined ? 'Tavrel' : 'Tavrel Development';
  return environment.TAVREL_USER_DATA ?? join(applicationData(environment), name);
}

/** Systems cut a longer path off, and some then listen at what is left. */
const longestSocketPath = 100;

/**
 * Where the host of a user-data folder may listen, the first choice first. Not every disk can hold a socket.
 * @param {string} userData
 */
export function hostSockets(userData) {
  const name = `tavrel-${createHash('sha256').update(userData).digest('hex').slice(0, 32)}`;
  if (process.platform === 'win32') return [`\\\\.\\pipe\\${name}`];
  const paths = [join(userData, 'host.sock'), join(tmpdir(), `${name}.sock`)];
  return paths.filter(path => Buffer.byteLength(path) <= longestSocketPath);
}

/** Whether a host listens there. It takes the question for a second start. @param {string} path @returns {Promise<boolean>} */
export function isAnswered(path) {
  return new Promise(resolve => {
    const socket = connect(path, () => {
      socket.end();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

export const isOpenAlready = 'The studio is open already. Its window comes to the front.';
