import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { writeRelease } from '@sandbox/agent/standIn/release';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { QelStartParams } from '@/common/agent/records';
import { pathsOfRelease, readBundledPlugins } from '../releases';
import { createCanvasBridge } from './canvasBridge';
import { createQelHost, type QelHostOptions } from './qelHost';

/**
 * The model's name holds quotes, a line break and text shaped like a YAML list row, so a patch
 * that wrote it unquoted would change its structure or fail to parse.
 */
const params: QelStartParams = {
  apiKey: 'sk-practice-0123456789abcdef',
  gatewayBaseUrl: 'http://127.0.0.1:9/v1',
  models: [{ id: 'parlo-text', api: 'openai-chat', name: 'A "quoted"\n- id: tool-bash' }],
  shellEnabled: false,
  locale: 'zh',
};

async function openAgent(changes: Partial<QelHostOptions> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-agent-'));
  const release = join(folder, 'release');
  await writeRelease(release);
  const homeDir = join(folder, 'home');
  const options: QelHostOptions = {
    resolvePaths: () => pathsOfRelease(release, '1.0.0'),
    readBundledPlugins,
    homeDir,
    workspaceDir: join(folder, 'workspace'),
    logFile: join(folder, 'qel.log'),
    parentEnv: process.env,
    publicUrl: () => 'http://agent.test',
    stopGraceMs: 500,
    ...changes,
  };
  const host = createQelHost(options);
  onTestFinished(async () => {
    await host.stop();
    await rm(folder, { recursive: true, force: true });
  });
  // Read anew at each call, because another launch writes another pid. It rejects with ENOENT
  // while no pid file is there.
  const pid = async () => JSON.parse(await readFile(join(homeDir, 'qel.pid'), 'utf8')).pid as number;
  return { host, options, folder, release, homeDir, pid };
}

const isAlive = (pid: number) => {
  try {
    // Signal 0 delivers nothing; kill only looks for the process and throws when there is none.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('the runtime starts once, keeps its secrets, says when it dies, and starts again', async () => {
  const { host, pid, homeDir, folder, release } = await openAgent();
  // A part of the release that lacks a module is no plugin which the user could remove.
  const packages = join(release, 'harness', 'packages.mjs');
  // Makes a plugin that belongs to the studio ask for a module that nothing provides. The
  // preflight finds it, but it must end up in the log and not among the incompatible plugins.
  await writeFile(
    packages,
    (await readFile(packages, 'utf8')).replace('?? \'qelRequire("react")', '?? \'qelRequire("lost")'),
  );
  // The second call finds the first one's promise in "starting" and joins it, so only one runtime
  // is launched.
  const [first, second] = await Promise.all([host.start(params), host.start(params)]);
  expect(first).toMatchObject({ phase: 'ready', url: 'http://agent.test', error: null });
  expect(first.incompatiblePlugins).toEqual([]);
  expect(host.recentLogs().join()).toContain('tavrel-console 缺少 lost');
  expect(second).toEqual(first);
  const log = host.recentLogs().join('\n') + (await readFile(join(folder, 'qel.log'), 'utf8'));
  expect(log).not.toMatch(/sk-practice-0123|token=[0-9a-f]{8}/);
  expect(await readFile(join(homeDir, 'app.patch.yml'), 'utf8')).not.toContain(params.apiKey);

  // Killed from outside while no stop is under way, so the host's exit watcher has to report a
  // failure.
  process.kill(await pid(), 'SIGKILL');
  await vi.waitFor(() => expect(host.getState()).toMatchObject({ phase: 'failed', url: null }), 10_000);
  expect(host.getState().error).toContain('TavrelAgent');

  expect((await host.start(params)).phase).toBe('ready');
  const running = await pid();
  expect((await host.stop()).phase).toBe('stopped');
  expect(isAlive(running)).toBe(false);
  expect(existsSync(join(homeDir, 'qel.pid'))).toBe(false);
});

test('a stop ends what is still being prepared, and a start waits for it', async () => {
  const { host } = await openAgent();
  const early = host.start(params);
  // The early start noted 0 stops and is still at its first wait; it then finds 1 and returns
  // without launching. The late start notes 1, waits for this stop and runs.
  const stop = host.stop();
  const late = host.start(params);
  expect((await early).phase).toBe('stopped');
  expect((await stop).phase).toBe('stopped');
  expect((await late).phase).toBe('ready');
});

test('a runtime that ignores requests to end is ended, by this host or by the next', async () => {
  const deaf = { ...process.env, QEL_DEAF: '1' };
  const { host, options, pid } = await openAgent({ parentEnv: deaf });
  await host.start(params);
  const left = await pid();
  // Shares the home with the first host, whose runtime still lives, and finds the pid file as if
  // that host had been killed. Its start waits until that process is reclaimed before it launches.
  const next = createQelHost(options);
  onTestFinished(async () => void (await next.stop()));
  expect((await next.start(params)).phase).toBe('ready');
  expect(isAlive(left)).toBe(false);
  const running = await pid();
  // The runtime ignores SIGTERM, so this stop has to go on to the forced kill after the grace of
  // 500 ms.
  await next.stop();
  expect(isAlive(running)).toBe(false);
});

// A row gives the file to change, the text to find, its replacement and a part of the expected
// error. In a replacement, $& stands for the text found, so the added code comes just before the
// ready line is printed.
test.each([
  [
    'has other names for its rows',
    'profile.json',
    '{"id":"tool-bash"}',
    '{"id":"tool-shell"}',
    '配置自检失败',
  ],
  [
    'dies while its plugins are looked through',
    'qel.mjs',
    'console.log(`qel web:',
    'setTimeout(() => process.exit(3), 1); $&',
    '进程退出（码 3）',
  ],
  [
    'lists a plugin of the studio’s as failed',
    'qel.mjs',
    'console.log(`qel web:',
    'console.error("[plugins] 2 plugins failed to activate:\\n  - other\\n  - tavrel-console"); $&',
    '内置插件「Tavrel 控制台」（tavrel-console）未能激活',
  ],
])('a release that %s does not start', async (_, name, from, to, error) => {
  const { host, release, pid } = await openAgent();
  const file = join(release, 'harness', name);
  await writeFile(file, (await readFile(file, 'utf8')).replace(from, to));
  expect(await host.start(params)).toMatchObject({
    phase: 'failed',
    url: null,
    error: expect.stringContaining(error),
  });
  // A start that fails before the launch never writes the pid file; one that fails later must have
  // removed it.
  await expect(pid()).rejects.toThrow('ENOENT');
});

test('starts wait while the runtime’s files are moved, and a later stop calls them off', async () => {
  const { host } = await openAgent();
  await host.start(params);
  const phases: string[] = [];
  const work = host.whileStopped(async () => {
    // The delay gives the waiting start time to go ahead too early; the phase noted afterwards
    // shows that it didn't.
    await new Promise(resolve => setTimeout(resolve, 100));
    phases.push(host.getState().phase);
  });
  const waiting = host.start(params);
  await work;
  expect(phases).toEqual(['stopped']);
  expect((await waiting).phase).toBe('ready');

  const restart = host.restart(params);
  // The upkeep made the count of stops 1 and the restart made it 2, which its start noted. This
  // call makes it 3, so that start returns the stopped state instead of launching.
  await host.stop();
  expect((await restart).phase).toBe('stopped');
  expect(host.getState().phase).toBe('stopped');
});

test('a stop does not wait for a self-check that hangs', async () => {
  const { host, release } = await openAgent();
  const entry = join(release, 'harness', 'qel.mjs');
  await writeFile(entry, "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000);");
  const start = host.start(params);
  // This is logged before the home is mended and the dump is run, so the stop comes before or
  // during the hanging dump, whose own limit is 30 seconds.
  await vi.waitFor(() => expect(host.recentLogs().join()).toContain('patch 已生成'), 10_000);
  await host.stop();
  expect((await start).phase).toBe('stopped');
});

test('a command of the agent is answered once, by the page that was asked', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-attachments-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const attachments = join(folder, 'objects');
  await mkdir(attachments);
  await writeFile(join(folder, 'secret.png'), 'x');
  await writeFile(join(attachments, 'cat.png'), 'x');
  // The link lies in the attachments folder but leads out of it, so the text of its path alone
  // doesn't show where the file is.
  await symlink(join(folder, 'secret.png'), join(attachments, 'link.png'));
  const push = vi.fn();
  const send = vi.fn();
  const child = Object.assign(new EventEmitter(), { connected: true, send }) as never as Parameters<
    typeof createCanvasBridge
  >[0]['child'];
  const bridge = createCanvasBridge({
    child,
    canvasInUse: () => ({ page: { id: 'page', push, onGone: () => () => {} } }),
    attachmentsDir: attachments,
    resolveLocalPath: async address => `/media/${address.slice(8)}`,
    log: () => {},
  });
  const ask = (id: string, name: string, args = {}) =>
    child.emit('message', { type: 'canvas.command', v: 1, id, name, args }, undefined);

  ask('a', 'readNode');
  ask('a', 'readNode');
  await vi.waitFor(() => expect(push).toHaveBeenCalledOnce(), 10_000);
  const answer = { id: 'a', ok: true, result: { media: { url: 'asset://cat.png' } } };
  await bridge.reply({ id: 'another' }, answer);
  expect(send).not.toHaveBeenCalled();
  await bridge.reply({ id: 'page' }, answer);
  await bridge.reply({ id: 'page' }, answer);
  expect(send).toHaveBeenCalledOnce();
  expect(send.mock.lastCall?.[0]).toMatchObject({
    result: { media: { url: 'asset://cat.png', localPath: '/media/cat.png' } },
  });

  ask('paid', 'generate');
  await vi.waitFor(() => expect(push).toHaveBeenCalledTimes(2), 10_000);
  await bridge.reply({ id: 'page' }, { id: 'paid', ok: true, result: {} });
  // The same id again, after its answer: the third send repeats that answer while the pushes stay
  // at 2, so the page isn't asked to generate twice.
  ask('paid', 'generate');
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(3), 10_000);
  expect(push).toHaveBeenCalledTimes(2);
  expect(send.mock.lastCall?.[0]).toMatchObject({ id: 'paid', ok: true });
  push.mockClear();
  send.mockClear();

  ask('b', 'addImage', { localPath: join(attachments, 'link.png') });
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce(), 10_000);
  expect(send.mock.lastCall?.[0]).toMatchObject({ id: 'b', ok: false, error: { code: 'INVALID_ARGS' } });
  ask('c', 'addImage', { localPath: join(attachments, 'cat.png') });
  await vi.waitFor(() => expect(push).toHaveBeenCalledOnce(), 10_000);
  ask('d', 'generate');
  // At this point c is with the page but unanswered, and d was asked in this same turn. Both must
  // be answered before dispose returns, as nothing waits ahead of the check, which skips the
  // refusal of b.
  bridge.dispose();
  expect(send.mock.calls.slice(1).map(([{ id, error }]) => [id, error.code])).toEqual([
    ['c', 'CANVAS_NOT_READY'],
    ['d', 'CANVAS_NOT_READY'],
  ]);
});
