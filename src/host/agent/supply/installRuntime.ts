import { mkdir, readdir, rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { extract } from 'tar';
import type { QelStartParams, RuntimeInstallProgress } from '@/common/agent/records';
import { errorCode, errorMessage } from '@/common/errors';
import { pathExists } from '@/host/pathExists';
import { downloadArtifact } from '../../http/downloadArtifact';
import { renamePatiently, writeWholeFile } from '../../storage/replaceFile';
import {
  pathsOfRelease,
  pointerFile,
  readBundledPlugins,
  readInstalledVersion,
  runtimeFolder,
} from '../releases';
import { buildChildEnv } from '../runtime/childEnv';
import type { RuntimePaths } from '../runtime/home';
import { prepareStart } from '../runtime/prepareStart';
import { runCommand } from '../runtime/processes';
import { fetchRuntimeManifest, type ReleaseRequest, type RuntimeArtifact } from './manifest';
import { evaluateSmokeRun, prepareRuntimeExecutables } from './smoke';

export interface RuntimeInstallation extends ReleaseRequest {
  userData: string;
  signal: AbortSignal;
  onProgress(progress: RuntimeInstallProgress): void;
  log(text: string): void;
  /** The release that runs at this moment. Its files stay, unless it is the one that is installed anew. */
  runningVersion(): string | null;
  /** Keeps the runtime from running while its files are replaced. */
  whileStopped(work: () => Promise<void>): Promise<void>;
  /** How many releases remain. */
  keep?: number;
}

const isFull = '磁盘空间不足，请清理磁盘后重试';
const smokeTimeoutMs = 60_000;
/** The archives, what they hold, and room to breathe. */
const spaceFactor = 4;

const stagingName = (version: string) => `.staging-${version}`;
const downloadsName = (version: string) => `${stagingName(version)}.downloads`;
/** The release that a new one of its version takes the place of. */
const replacedName = (version: string) => `${stagingName(version)}.old`;

/** An archive's files, as they are: a damaged or hostile entry ends it, and links can't lead outside. */
const unpack = (file: string, cwd: string) => extract({ file, cwd, strict: true, preserveOwner: false });

async function hasSpace(folder: string, bytes: number): Promise<boolean> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize >= bytes;
}

/** Puts the new release in the place of the one that is there, which comes back when that fails. */
async function replaceRelease(folder: string, version: string): Promise<void> {
  const [release, old] = [join(folder, version), join(folder, replacedName(version))];
  await rm(old, { recursive: true, force: true });
  await renamePatiently(release, old);
  try {
    await renamePatiently(join(folder, stagingName(version)), release);
  } catch (error) {
    await renamePatiently(old, release);
    throw error;
  }
  await rm(old, { recursive: true, force: true }).catch(() => {});
}

/** A host that ended between the two steps of a replacement has left the working release under its other name. */
export async function recoverRelease(userData: string): Promise<void> {
  const version = await readInstalledVersion(userData);
  const folder = runtimeFolder(userData);
  if (version && !(await pathExists(join(folder, version))))
    await renamePatiently(join(folder, replacedName(version)), join(folder, version)).catch(() => {});
}

/** Waits for all of them, also when one fails: what goes on would write into a folder that is being removed. */
async function whole(work: readonly Promise<unknown>[]): Promise<void> {
  await Promise.allSettled(work);
  await Promise.all(work);
}

/** Old releases, and what earlier attempts at other versions have left. */
async function prune(
  folder: string,
  current: string,
  { runningVersion, keep = 2 }: RuntimeInstallation,
): Promise<void> {
  const running = runningVersion();
  const names = (await readdir(folder)).filter(name => name !== 'current.json' && name !== current);
  const releases = names.filter(name => !name.startsWith('.') && name !== running);
  // The newest names last: versions of one length sort by their numbers.
  releases.sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
  const spared = keep - 1 - (running && running !== current ? 1 : 0);
  const old = releases.slice(0, releases.length - Math.max(0, spared));
  const leftOver = names.filter(name => name.startsWith('.staging-'));
  for (const name of [...old, ...leftOver])
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {});
}

/** With what a release is tried. Nothing is asked of a model. */
const trialParams: QelStartParams = {
  apiKey: 'trial',
  gatewayBaseUrl: 'http://127.0.0.1/v1',
  shellEnabled: false,
  locale: null,
  models: [{ id: 'trial', api: 'openai-chat' }],
};

/**
 * Says why a release doesn't work; null when it does. It also has to pass the self-check of each start, in a home of its
 * own: one that fails there would take the place of one that works.
 */
async function tryRelease(
  paths: RuntimePaths,
  { signal, log }: Pick<RuntimeInstallation, 'signal' | 'log'>,
): Promise<string | null> {
  const env = buildChildEnv(process.env, { NO_COLOR: '1' });
  const run = { env, timeoutMs: smokeTimeoutMs, signal };
  const problem = evaluateSmokeRun(await runCommand(paths.nodeBin, [paths.qelEntry, '--version'], run));
  if (problem || signal.aborted) return problem;
  const homeDir = join(paths.runtimeDir, 'trial-home');
  try {
    await prepareStart({
      params: trialParams,
      configFingerprint: 'trial',
      paths,
      homeDir,
      signal,
      plugins: await readBundledPlugins(paths),
      workspaceDir: join(homeDir, 'workspace'),
      parentEnv: process.env,
      log: { log: (_source, text) => log(text) },
    });
    return null;
  } catch (error) {
    return errorMessage(error);
  } finally {
    await rm(homeDir, { recursive: true, force: true });
  }
}

/** Downloads, checks and activates the present release. The one before stays in use until the last step. Never fails. */
export async function installRuntime(
  options: RuntimeInstallation,
): Promise<{ ok: true; releaseVersion: string } | { ok: false; message: string }> {
  const { userData, onProgress, log } = options;
  const refuse = (message: string) => {
    log(`运行时安装未完成：${message}`);
    return { ok: false as const, message };
  };
  // The first download that fails ends the other.
  const ending = new AbortController();
  const signal = AbortSignal.any([options.signal, ending.signal]);
  const wasCancelled = () => options.signal.aborted;

  onProgress({ stage: 'manifest', receivedBytes: 0, totalBytes: 0 });
  const found = await fetchRuntimeManifest(options, signal);
  if (!found.ok) return refuse(found.message);
  const { releaseVersion, totalBytes, artifacts } = found.manifest;
  log(`开始安装运行时 ${releaseVersion}（${totalBytes} 字节）`);
  const report = (stage: RuntimeInstallProgress['stage'], receivedBytes = totalBytes) =>
    onProgress({ stage, receivedBytes, totalBytes });

  const folder = runtimeFolder(userData);
  const staging = join(folder, stagingName(releaseVersion));
  const downloads = join(folder, downloadsName(releaseVersion));
  const archiveOf = ({ kind }: RuntimeArtifact) => join(downloads, `${kind}.tar.gz`);
  let step = '安装失败：';
  try {
    await mkdir(folder, { recursive: true });
    report('space', 0);
    if (!(await hasSpace(folder, totalBytes * spaceFactor))) return refuse(isFull);
    signal.throwIfAborted();
    await rm(staging, { recursive: true, force: true });
    for (const path of [staging, downloads]) await mkdir(path, { recursive: true });

    step = '下载运行时构件失败：';
    report('downloading', 0);
    const received = new Map<string, number>();
    await whole(
      artifacts.map(artifact =>
        downloadArtifact({
          artifact,
          destPath: archiveOf(artifact),
          signal,
          onProgress({ receivedBytes }) {
            received.set(artifact.kind, receivedBytes);
            report(
              'downloading',
              [...received.values()].reduce((sum, bytes) => sum + bytes, 0),
            );
          },
        }).catch(error => {
          ending.abort(error);
          throw error;
        }),
      ),
    );
    report('verifying');

    step = '解压运行时失败：';
    report('extracting');
    await whole(
      artifacts.map(async artifact => {
        const target = join(staging, artifact.kind);
        await mkdir(target);
        await unpack(archiveOf(artifact), target);
      }),
    );
    await prepareRuntimeExecutables(staging, log);
    signal.throwIfAborted();

    step = '安装失败：';
    report('smoke');
    const paths = await pathsOfRelease(staging, releaseVersion);
    const problem = paths ? await tryRelease(paths, options) : '运行时冒烟自检失败';
    signal.throwIfAborted();
    if (problem) {
      await rm(staging, { recursive: true, force: true });
      return refuse(problem);
    }

    const release = join(folder, releaseVersion);
    const replace = () => replaceRelease(folder, releaseVersion);
    if (!(await pathExists(release))) await renamePatiently(staging, release);
    else if ([null, releaseVersion].includes(options.runningVersion())) await options.whileStopped(replace);
    else await replace();
    await rm(downloads, { recursive: true, force: true }).catch(() => {});
    step = '安装已完成但无法激活（写入版本指针失败）：';
    await writeWholeFile(pointerFile(userData), JSON.stringify({ releaseVersion }));
  } catch (error) {
    await rm(staging, { recursive: true, force: true }).catch(() => {});
    if (wasCancelled()) return refuse('已取消');
    return refuse(errorCode(error) === 'ENOSPC' ? isFull : step + errorMessage(error));
  }
  await prune(folder, releaseVersion, options).catch(() => {});
  report('done');
  log(`运行时 ${releaseVersion} 已安装`);
  return { ok: true, releaseVersion };
}
