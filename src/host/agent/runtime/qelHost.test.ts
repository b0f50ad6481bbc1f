import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { writeRelease } from '@sandbox/agent/standIn/release';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { QelStartParams } from '@/common/agent/records';
import { pathsOfRelease } from '../releases';
import { createCanvasBridge } from './canvasBridge';
import { createQelHost, type QelHostOptions } from './qelHost';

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
    readBundledPlugins: async () => [],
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
  const pid = async () => JSON.parse(await readFile(join(homeDir, 'qel.pid'), 'utf8')).pid as number;
  return { host, options, folder, release, homeDir, pid };
}

const isAlive = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('the runtime starts once, keeps its secrets, says when it dies, and starts again', async () => {
  const { host, pid, homeDir, folder } = await openAgent();
  const [first, second] = await Promise.all([host.start(params), host.start(params)]);
  expect(first).toMatchObject({ phase: 'ready', url: 'http://agent.test', error: null });
  expect(second).toEqual(first);
  const log = host.recentLogs().join('\n') + (await readFile(join(folder, 'qel.log'), 'utf8'));
  expect(log).not.toMatch(/sk-practice-0123|token=[0-9a-f]{8}/);
  expect(await readFile(join(homeDir, 'app.patch.yml'), 'utf8')).not.toContain(params.apiKey);

  process.kill(await pid(), 'SIGKILL');
  await vi.waitFor(() => expect(host.getState()).toMatchObject({ phase: 'failed', url: null }));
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
  const next = createQelHost(options);
  onTestFinished(async () => void (await next.stop()));
  expect((await next.start(params)).phase).toBe('ready');
  expect(isAlive(left)).toBe(false);
  const running = await pid();
  await next.stop();
  expect(isAlive(running)).toBe(false);
});

test('a release whose rows have other names does not start: the shell would be open', async () => {
  const { host, release } = await openAgent();
  const profile = join(release, 'harness', 'profile.json');
  const text = await readFile(profile, 'utf8');
  await writeFile(profile, text.replace('{"id":"tool-bash"}', '{"id":"tool-shell"}'));
  expect(await host.start(params)).toMatchObject({
    phase: 'failed',
    error: expect.stringContaining('配置自检失败'),
  });
});

test('a command of the agent is answered once, by the page that was asked', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-attachments-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const attachments = join(folder, 'objects');
  await mkdir(attachments);
  await writeFile(join(folder, 'secret.png'), 'x');
  await writeFile(join(attachments, 'cat.png'), 'x');
  await symlink(join(folder, 'secret.png'), join(attachments, 'link.png'));
  const push = vi.fn();
  const send = vi.fn();
  const child = Object.assign(new EventEmitter(), { connected: true, send }) as never as Parameters<
    typeof createCanvasBridge
  >[0]['child'];
  const bridge = createCanvasBridge({
    child,
    mainPage: () => ({ id: 'page', push, onGone: () => () => {} }),
    attachmentsDir: attachments,
    resolveLocalPath: async address => `/media/${address.slice(8)}`,
    log: () => {},
  });
  const ask = (id: string, name: string, args = {}) =>
    child.emit('message', { type: 'canvas.command', v: 1, id, name, args }, undefined);

  ask('a', 'readNode');
  ask('a', 'readNode');
  await vi.waitFor(() => expect(push).toHaveBeenCalledOnce());
  const answer = { id: 'a', ok: true, result: { media: { url: 'asset://cat.png' } } };
  await bridge.reply({ id: 'another' }, answer);
  expect(send).not.toHaveBeenCalled();
  await bridge.reply({ id: 'page' }, answer);
  await bridge.reply({ id: 'page' }, answer);
  expect(send).toHaveBeenCalledOnce();
  expect(send.mock.lastCall?.[0]).toMatchObject({
    result: { media: { url: 'asset://cat.png', localPath: '/media/cat.png' } },
  });

  ask('b', 'addImage', { localPath: join(attachments, 'link.png') });
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2));
  expect(send.mock.lastCall?.[0]).toMatchObject({ id: 'b', ok: false, error: { code: 'INVALID_ARGS' } });
  ask('c', 'addImage', { localPath: join(attachments, 'cat.png') });
  await vi.waitFor(() => expect(push).toHaveBeenCalledTimes(2));
  ask('d', 'generate');
  bridge.dispose();
  expect(send.mock.calls.slice(2).map(([{ id, error }]) => [id, error.code])).toEqual([
    ['c', 'CANVAS_NOT_READY'],
    ['d', 'CANVAS_NOT_READY'],
  ]);
});
