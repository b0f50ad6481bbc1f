import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { writeRelease } from '@sandbox/agent/standIn/release';
import { startSandbox } from '@sandbox/server';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { checkPluginTarget } from '@/common/agent/pluginTarget';
import { pathsOfRelease, resolveRuntimePaths, runtimeFolder } from '../releases';
import { profileFolder } from '../runtime/home';
import { syncExperts } from './experts';
import { installRuntime, recoverRelease } from './installRuntime';
import { parseRuntimeManifest } from './manifest';
import { createPlugins } from './plugins';
import { addAllowBuilds, readInstalledPlugins } from './pluginWorkspace';
import { syncSkills } from './skills';

const sandbox = await startSandbox();
afterAll(sandbox.stop);
const baseUrl = `${sandbox.address}/agent`;

async function openFolder() {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-supply-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

const tell = (path: string, body = {}) =>
  fetch(`${sandbox.address}/_sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });

test('a release is installed beside the one that works, and only whole', async () => {
  const userData = await openFolder();
  const stages: string[] = [];
  const whileStopped = vi.fn(work => work());
  const install = (running: string | null, signal = new AbortController().signal) =>
    installRuntime({
      baseUrl,
      appVersion: '1.0.0',
      installId: 'practice',
      accountId: null,
      userData,
      signal,
      whileStopped,
      runningVersion: () => running,
      log: () => {},
      onProgress: ({ stage }) => stages.at(-1) === stage || stages.push(stage),
    });
  const version = async () => (await resolveRuntimePaths(userData, undefined))?.version;

  await tell('agent?release=newer&light');
  await tell('faults', { kind: 'cut-body', path: '/agent/releases/1.0.1/node.tar.gz', times: 1 });
  expect(await install(null)).toEqual({ ok: true, releaseVersion: '1.0.1' });
  expect(stages).toEqual(['manifest', 'space', 'downloading', 'verifying', 'extracting', 'smoke', 'done']);
  expect(await version()).toBe('1.0.1');

  await tell('agent?release=damaged');
  expect(await install('1.0.1')).toMatchObject({ ok: false, message: expect.stringContaining('校验不符') });
  const cancelled = new AbortController();
  cancelled.abort();
  expect(await install('1.0.1', cancelled.signal)).toEqual({ ok: false, message: '已取消' });
  await tell('agent?release=renamed');
  expect(await install('1.0.1')).toMatchObject({
    ok: false,
    message: expect.stringContaining('配置自检失败'),
  });
  expect(await version()).toBe('1.0.1');
  expect(whileStopped).not.toHaveBeenCalled();

  await tell('agent?release=newer');
  expect(await install('1.0.1')).toMatchObject({ ok: true });
  expect(await version()).toBe('1.0.4');
  expect((await readdir(runtimeFolder(userData))).sort()).toEqual(['1.0.1', '1.0.4', 'current.json']);
  // The one that runs is installed anew.
  expect(await install('1.0.4')).toMatchObject({ ok: true });
  expect(whileStopped).toHaveBeenCalledOnce();

  // The host was killed while it was replaced.
  const folder = runtimeFolder(userData);
  await rename(join(folder, '1.0.4'), join(folder, '.staging-1.0.4.old'));
  await recoverRelease(userData);
  expect(await version()).toBe('1.0.4');
});

test.each([
  ['1.0.0', 'https://files.test/a', true],
  ['../../projects', 'https://files.test/a', false],
  ['current.json', 'https://files.test/a', false],
  ['.staging-1.0.0', 'https://files.test/a', false],
  ['1.0.0', 'http://files.test/a', false],
])('a release that is called %s and lies at %s: %s', (releaseVersion, url, isFine) => {
  const artifacts = ['node', 'harness'].map(kind => ({ kind, url, sha256: 'a'.repeat(64), sizeBytes: 1 }));
  const facts = { releaseVersion, harnessVersion: '1', nodeVersion: '1', totalBytes: 2, artifacts };
  expect(parseRuntimeManifest({ available: true, ...facts }).ok).toBe(isFine);
});

test('skills and experts follow what is published; a failure leaves what was there', async () => {
  const homeDir = await openFolder();
  const log = vi.fn();
  const options = { homeDir, baseUrl, appVersion: '1.0.0', log };
  expect(await syncSkills(options)).toEqual({ changed: true });
  const skills = join(homeDir, 'tavrel', 'skills', 'remote');
  expect((await readdir(skills)).sort()).toEqual([
    '.covers',
    'manifest.json',
    'prompt-writing',
    'storyboard',
  ]);
  expect(await readFile(join(skills, 'storyboard', 'references', 'shots.md'), 'utf8')).toContain('特写');
  expect(await syncSkills(options)).toEqual({ changed: false });

  // A new list, of which one skill was deleted by hand, and whose package can't be loaded.
  const manifest = join(skills, 'manifest.json');
  await writeFile(manifest, (await readFile(manifest, 'utf8')).replace('skills-1', 'skills-0'));
  await rm(join(skills, 'storyboard'), { recursive: true });
  await tell('faults', { kind: 'status', path: '/agent/skills/storyboard.zip', times: 1 });
  expect(await syncSkills(options)).toMatchObject({ changed: false, reason: 'HTTP 500' });
  expect(log).toHaveBeenCalledWith('skills 同步失败：HTTP 500');
  expect(existsSync(join(skills, 'prompt-writing', 'SKILL.md'))).toBe(true);
  expect(await syncSkills(options)).toEqual({ changed: true });
  expect(existsSync(join(skills, 'storyboard', 'SKILL.md'))).toBe(true);
  expect(await readdir(join(homeDir, 'tavrel', 'skills'))).toEqual(['remote']);

  await tell('faults', { kind: 'cut-body', path: '/agent/api/qel/experts', times: 1 });
  expect(await syncExperts(options)).toMatchObject({ reason: expect.stringMatching(/^读取响应体失败：/) });
  expect(await syncExperts(options)).toEqual({ changed: true });
  expect(await syncExperts(options)).toEqual({ changed: false });
});

test('plugins are installed and removed with the runtime’s own package manager', async () => {
  const folder = await openFolder();
  await writeRelease(join(folder, 'release'));
  const homeDir = join(folder, 'home');
  await mkdir(homeDir);
  const onProgress = vi.fn();
  const plugins = createPlugins({
    homeDir,
    storeDir: join(folder, 'packages'),
    onProgress,
    host: { getState: () => ({ phase: 'stopped' }) as never, readyLine: () => undefined },
    resolvePaths: () => pathsOfRelease(join(folder, 'release'), '1.0.0'),
  });
  expect(await plugins.run('install', ' practice-plugin@1.0.0 ')).toEqual({ kind: 'ok' });
  expect(onProgress).toHaveBeenCalledWith('fetched practice-plugin@1.0.0');
  expect(await plugins.run('install', 'practice-plain')).toEqual({
    kind: 'not-a-plugin',
    name: 'practice-plain',
  });
  expect(await plugins.run('install', 'unknown')).toMatchObject({ kind: 'failed', detail: /404/ });

  const slow = plugins.run('install', 'practice-slow');
  await expect(plugins.run('install', 'practice-plugin')).rejects.toThrow('已有安装在进行中');
  await vi.waitFor(() => expect(onProgress).toHaveBeenCalledWith('resolved practice-slow@1.0.0'), 10_000);
  plugins.cancel();
  expect(await slow).toMatchObject({ kind: 'failed' });
  expect(await plugins.run('uninstall', 'practice-plain')).toEqual({ kind: 'ok' });
  expect(await readInstalledPlugins(homeDir)).toEqual({ 'practice-plugin': '1.0.0' });
  expect(await readdir(profileFolder(homeDir))).toContain('package.json');
});

test.each([
  ['@scope/name@1.0.0-beta.1', true],
  ['name@next', true],
  ['@scope', false],
  ['@/name', false],
  ['a/b', false],
  ['Name', false],
  ['name@', false],
  ['--global', false],
  ['git+ssh://x', false],
  ['../x', false],
  ['a'.repeat(215), false],
])('%s as a package: %s', (target, isFine) => {
  expect(checkPluginTarget(target).ok).toBe(isFine);
});

test('build steps are allowed once each, in the form that the file has', () => {
  expect(addAllowBuilds('', [])).toBeNull();
  expect(addAllowBuilds('a: 1', ['x'])).toBe('a: 1\nallowBuilds:\n  "x": true\n');
  const text = "allowBuilds:\r\n    'x': true\r\nb: 2\r\n";
  expect(addAllowBuilds(text, ['x'])).toBeNull();
  expect(addAllowBuilds(text, ['x', 'y'])).toBe(
    'allowBuilds:\r\n    \'x\': true\r\n    "y": true\r\nb: 2\r\n',
  );
});
