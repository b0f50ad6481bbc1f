// The practice services' agent runtime: small, but with the command line, the page and the pipe of a real one. It runs
// with nothing but Node.
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { answerChat } from './chat.mjs';
import { changePlugins, installedPlugins, isOldPlugin, pluginCode } from './packages.mjs';

/**
 * The folder of this module, not the working directory, so profile.json and page.html are found
 * wherever the process is started.
 */
const harness = dirname(fileURLToPath(import.meta.url));
const args = process.argv.slice(2);
/** @param {string} name */
const option = name => args[args.indexOf(name) + 1];
/** @param {string} path */
const readJson = path => JSON.parse(readFileSync(path, 'utf8'));

/** @typedef {{ id: string, name?: string, disabled?: boolean, config?: object }} Row */

/** The profile with the patch over it. @param {string | undefined} patchPath @returns {Row[]} */
function compose(patchPath) {
  /** @type {Row[]} */
  const rows = readJson(join(harness, 'profile.json'));
  for (const entry of patchPath ? readJson(patchPath) : []) {
    // Inserted rows go to the end of the same list, so a later entry of the patch can change them
    // by id.
    if (entry.insert) {
      rows.push(...entry.insert);
      continue;
    }
    const row = rows.find(({ id }) => id === entry.id);
    // The entry's fields replace the row's, but config is merged one level deep: `{ default:
    // 'standard' }` patched with `{ a: 1 }` keeps both keys. The merged config is built before
    // Object.assign runs, so it still sees the row's old one. An entry without config leaves the
    // row's config alone.
    if (row) Object.assign(row, entry, entry.config && { config: { ...row.config, ...entry.config } });
    else console.error(`[config] patch entry matches nothing: ${entry.id} (${patchPath})`);
  }
  return rows;
}

/** @param {import('node:http').IncomingMessage} request @param {string} token */
const knows = (request, token) => (request.headers.cookie ?? '').includes(`qel=${token}`);

/** @param {string} name @returns {Row} */
function mount(name) {
  const disabled = isOldPlugin(name);
  if (disabled)
    console.error(`[plugins] disabled ${name}: ${name}@1.0.0 is incompatible with qel 1.0.0: needs <1`);
  // A disabled plugin keeps its row and is only left out of the start graph.
  return { id: name, name, disabled };
}

/**
 * The rows, the token and the page are made once at the start. The market status asks for the
 * installed plugins again on each request, so it can name one that the page does not load yet.
 */
function serve() {
  /** @type {Row[]} */
  const rows = [...compose(option('--patch')), ...installedPlugins().map(mount)];
  const token = randomBytes(16).toString('hex');
  // Only rows with a name that are not disabled become modules; the id is encoded so that `a/b`
  // stays one path segment, `/modules/a%2Fb.js`.
  const graph = {
    entries: rows.flatMap(({ id, name, disabled }) =>
      name && !disabled ? { id: `plugin:${name}`, url: `/modules/${encodeURIComponent(id)}.js` } : [],
    ),
  };
  // With `<` escaped, a name that contains `</script>` cannot end the element early, and JSON
  // parsing gives the same text back.
  const startGraph = `<script id="qel-start-graph" type="application/json">${JSON.stringify(graph).replaceAll('<', '\\u003c')}</script>`;
  // `$&` puts the matched `</title>` back, so the graph lands right behind it.
  const page = readFileSync(join(harness, 'page.html'), 'utf8').replace('</title>', `$&${startGraph}`);
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1');
    // Trades the token in the address for a cookie, and the redirect to `/` takes it out of the
    // address. This must come before the cookie check, since a first visit has no cookie.
    if (searchParams.get('token') === token) {
      response
        .writeHead(302, { 'Set-Cookie': `qel=${token}; HttpOnly; SameSite=Strict`, Location: '/' })
        .end();
    } else if (!knows(request, token)) {
      response.writeHead(401).end();
    } else if (pathname === '/') {
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page);
    } else if (pathname === '/api/chat') {
      const answer = await answerChat(rows, await text(request));
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer));
    } else if (pathname === '/api/qel-market/status') {
      const installed = Object.fromEntries(installedPlugins().map(name => [name, '1.0.0']));
      response
        .writeHead(200, { 'Content-Type': 'application/json' })
        .end(JSON.stringify({ busy: false, installed, pnpm: true }));
    } else {
      // Undoes the graph's encoding: `/modules/a%2Fb.js` is stripped to `a%2Fb` and then decoded
      // to `a/b`.
      const id = decodeURIComponent(pathname.replace(/^\/modules\/|\.js$/g, ''));
      response.writeHead(200, { 'Content-Type': 'text/javascript' }).end(pluginCode(id));
    }
  });
  server.listen(Number(option('--port')), option('--host'), () => {
    // With port 0 the system picks the port, so the real one is known only once the server
    // listens.
    const address = server.address();
    const port = typeof address === 'object' ? address?.port : undefined;
    console.log(`qel web: http://127.0.0.1:${port}/?token=${token}`);
  });
  // `process.send` exists only when the parent opened an IPC channel; started from a shell, this
  // does nothing.
  process.send?.({ type: 'canvas.hello', pluginVersion: '1' });
  // A handler that does nothing replaces Node's default exit on SIGTERM, so the process has to be
  // killed harder.
  if (process.env.QEL_DEAF || rows.some(({ id }) => id === 'deaf')) process.on('SIGTERM', () => {});
}

if (args.includes('--dump-config')) console.log(JSON.stringify(compose(option('--patch'))));
else if (args[0] === 'web') serve();
else if (args[0] === 'plugin') await changePlugins(args[1], args.at(-1) ?? '');
else console.log('qel 1.0.0');
