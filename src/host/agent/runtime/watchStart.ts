/*
 * Turns the output and exit of a freshly spawned runtime into one promise. Both streams are read
 * side by side: stdout brings the address line, which stops the start timer and sets off the
 * plugin preflight, while stderr collects the plugins that were turned off, and the result joins
 * both findings. A timeout, an abort, a failed spawn, an exit or the denial of a watched plugin
 * rejects instead. Whichever settles first wins, and later output still goes to the log.
 */
import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { IncompatiblePlugin } from '@/common/agent/records';
import { errorMessage } from '@/common/errors';
import { runtimeNames } from '../runtimeTable';
import type { BundledPlugin } from './patch';
import { runPluginPreflight } from './preflight';
import { parseReadyLine, type ReadyLine } from './readyLine';
import { createDeniedRowReader, type DeniedRow, findBreakingPlugin, parseDeniedRows } from './refusedPlugins';
import { type RuntimeLog, readLines } from './runtimeLog';
import { StartFailure } from './startFailure';

/**
 * Bounds the preflight by itself, because the start timer is already cleared when it runs.
 */
const preflightTimeoutMs = 8000;

interface StartWatch {
  plugins: readonly BundledPlugin[];
  profileDir: string;
  readyTimeoutMs: number;
  log: RuntimeLog;
  signal: AbortSignal;
}

/**
 * Reads all that the runtime prints, and waits until it serves its page and its plugins have been looked through. Fails
 * with the reason why it doesn't.
 */
export function watchStart(
  child: ChildProcess,
  { plugins, profileDir, readyTimeoutMs, log, signal }: StartWatch,
): Promise<{ line: ReadyLine; incompatiblePlugins: IncompatiblePlugin[] }> {
  const warn = (text: string) => log.log('qel', `[warn] ${text}`);
  const tail = () => log.recent().slice(-20).join('\n');
  // Filled by the stderr reader and read only after the preflight, so rows that arrive during it
  // still count.
  const denied: DeniedRow[] = [];
  const readDeniedRow = createDeniedRowReader();
  const { market } = runtimeNames(false);
  // Plugins whose denial fails the whole start, by entry id, with the label that the message
  // shows.
  const watched = new Map([
    [market.id, '插件市场'],
    ...plugins.map(({ entryId, label }): [string, string] => [entryId, label]),
  ]);
  /** Plugins that come with the release, so that the user can't remove them. */
  const builtIn = new Set([market, ...plugins].map(({ packageName }) => packageName));

  async function examine(line: ReadyLine): Promise<IncompatiblePlugin[]> {
    const found = await runPluginPreflight({
      ...line,
      warn,
      signal: AbortSignal.any([signal, AbortSignal.timeout(preflightTimeoutMs)]),
    }).catch(error => {
      // Tells the preflight's own time limit from an abort by the caller, which carries a
      // different reason. Either way the start goes on with an empty list.
      const isLate = error instanceof DOMException && error.name === 'TimeoutError';
      const reason = isLate ? `超时（${preflightTimeoutMs}ms）` : errorMessage(error);
      warn(`不兼容插件预检失败，按无不兼容处理：${reason}`);
      return [];
    });
    const refused = await parseDeniedRows(denied, profileDir);
    const known = new Set(refused.map(({ id }) => id));
    for (const { id, missing } of found)
      if (builtIn.has(id)) warn(`内置插件 ${id} 缺少 ${missing.join('、')}`);
    // A plugin found both ways appears once, in its refused form, which has the reason from
    // stderr.
    return [...refused, ...found.filter(({ id }) => !known.has(id) && !builtIn.has(id))];
  }

  let timer: NodeJS.Timeout | undefined;
  return new Promise<{ line: ReadyLine; incompatiblePlugins: IncompatiblePlugin[] }>((resolve, reject) => {
    timer = setTimeout(
      () => reject(new StartFailure(`启动超时（${readyTimeoutMs}ms 未出现就绪行）`)),
      readyTimeoutMs,
    );
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    let isExamined = false;
    let hasEnded = false;

    void readLines(
      child.stdout,
      async text => {
        const line = parseReadyLine(text);
        // Has to come before the logging: lines are masked as they enter the log, so a later call
        // would leave the token in this one.
        log.hide(line?.token);
        log.log('stdout', text);
        if (!line || isExamined) return;
        isExamined = true;
        clearTimeout(timer);
        const incompatiblePlugins = await examine(line);
        // A runtime that has ended meanwhile fails below.
        if (!hasEnded) resolve({ line, incompatiblePlugins });
      },
      message => log.log('qel', `stdout 读取出错：${message}`),
    );
    void readLines(
      child.stderr,
      text => {
        log.log('stderr', text);
        const row = readDeniedRow(text);
        const label = row && watched.get(row.entryId);
        if (row && !label) denied.push(row);
        if (row && label)
          reject(
            new StartFailure(
              `内置插件「${label}」（${row.entryId}）未能激活，TavrelAgent 已停止：\n${tail()}`,
            ),
          );
      },
      message => log.log('qel', `stderr 读取出错：${message}`),
    );
    child.once('error', error => reject(new StartFailure(`TavrelAgent 进程启动失败：${error.message}`)));
    child.once('exit', async code => {
      // Set before the wait below, so that an examination that finishes during it can't report a
      // runtime that is gone.
      hasEnded = true;
      // The runtime's last words are still on their way.
      await Promise.race([new Promise(done => child.once('close', done)), sleep(1000)]);
      const plugin = findBreakingPlugin(log.recent().slice(-60), profileDir);
      const isRemovable = plugin && !builtIn.has(plugin.id);
      // Without effect once the promise has settled, as when the runtime exits long after a good
      // start.
      reject(new StartFailure(`TavrelAgent 进程退出（码 ${code}）\n${tail()}`, isRemovable ? [plugin] : []));
    });
  }).finally(() => clearTimeout(timer));
}
