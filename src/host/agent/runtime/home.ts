/*
 * Prepares the agent's home before the runtime uses it: command shims in bin, package links in the
 * web profile's node_modules, and an archive without the stored keys that would win over the
 * environment. Shims outside Windows and package links share ensureLink, which leaves a correct
 * link alone, so repeated calls change nothing. The ensure functions report expected trouble as
 * text and answer null once everything is in place.
 */
import { lstat, mkdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, join, win32 } from 'node:path';
import { parseDocument } from 'yaml';
import { errorMessage } from '@/common/errors';
import { pathExists } from '@/host/pathExists';
import { replaceFile } from '../../storage/replaceFile';
import { runtimeNames } from '../runtimeTable';

/** Where an installed runtime lies. */
export interface RuntimePaths {
  /** "dev" for one that a developer has put there. */
  version: string;
  runtimeDir: string;
  nodeBin: string;
  qelEntry: string;
  pythonBinDirs?: readonly string[];
}

export const shimFolder = (homeDir: string) => join(homeDir, 'bin');
export const profileFolder = (homeDir: string) => join(homeDir, 'profiles', 'web');
const packagesFolder = (homeDir: string) => join(profileFolder(homeDir), 'node_modules');

interface Shim {
  name: string;
  target: string;
  /** Runs the target. */
  interpreter?: string;
}

/**
 * On Windows the shims are scripts, and pnpm's must name node to run the .mjs file. Elsewhere they
 * are links to files that can be started directly.
 */
function commandShims(runtimeDir: string, platform: NodeJS.Platform): Shim[] {
  const within = (...parts: string[]) => join(runtimeDir, ...parts);
  if (platform !== 'win32') {
    return [
      { name: 'node', target: within('node', 'bin', 'node') },
      { name: 'pnpm', target: within('harness', 'node_modules', '.bin', 'pnpm') },
    ];
  }
  const node = within('node', 'node.exe');
  const pnpm = within('harness', 'node_modules', 'pnpm', 'bin', 'pnpm.mjs');
  return [
    { name: 'node.cmd', target: node },
    { name: 'pnpm.cmd', target: pnpm, interpreter: node },
  ];
}

/** Makes a link to the target, in place of whatever stands there. Answers what couldn't be done. */
async function ensureLink(
  link: string,
  target: string,
  platform: NodeJS.Platform,
  texts: { clear(error: string): string; make(error: string): string },
): Promise<string | null> {
  // readlink fails both for a missing entry and for one that isn't a link, and either counts as
  // different. A link into another release's folder differs too and is replaced.
  if ((await readlink(link).catch(() => undefined)) === target) return null;
  // lstat looks at the entry itself, so it also finds a link whose target is gone. Left in place,
  // that would make symlink fail.
  if (await lstat(link).catch(() => undefined)) {
    try {
      // Removing a link leaves its target untouched, but a real folder at this path goes with all
      // its contents.
      await rm(link, { recursive: true, force: true });
    } catch (error) {
      return texts.clear(errorMessage(error));
    }
  }
  try {
    await mkdir(dirname(link), { recursive: true });
    // A junction needs no special right on Windows, unlike a symbolic link. It works only for
    // folders, which suits packages; commands get scripts there instead.
    await symlink(target, link, platform === 'win32' ? 'junction' : undefined);
    return null;
  } catch (error) {
    return texts.make(errorMessage(error));
  }
}

const reinstall = '运行时可能下载不全，请重新安装TavrelAgent 运行时。';

/** Seen from the script: the system reads its text in an older encoding than paths are written in. */
function quoteForShim(script: string, program: string): string {
  // From home\bin\pnpm.cmd to runtime\1.0.0\node\node.exe beside home this gives
  // ..\..\runtime\1.0.0\node\node.exe. %~dp0 already ends in a backslash, so nothing stands
  // between the two. On different drives no relative path exists, and the absolute one that comes
  // back must not get the prefix.
  const path = win32.relative(win32.dirname(script), program);
  return win32.isAbsolute(path) ? `"${path}"` : `"%~dp0${path}"`;
}

/** Puts the runtime's own interpreter and package manager first on the way to any other. Answers why it can't. */
export async function ensureCommandShims(
  homeDir: string,
  runtimeDir: string,
  platform = process.platform,
): Promise<string | null> {
  const failed = (text: string) => `启动 shim 自检失败：${text}`;
  for (const { name, target, interpreter } of commandShims(runtimeDir, platform)) {
    // Tested first, because a link to a missing target could be made without an error.
    if (!(await pathExists(target))) return failed(`运行时闭包里找不到 ${target}。${reinstall}`);
    const path = join(shimFolder(homeDir), name);
    if (platform === 'win32') {
      // Without an interpreter only the target remains, so node.cmd starts node.exe directly. %*
      // then hands on the caller's arguments.
      const command = [interpreter, target]
        .flatMap(part => (part ? [quoteForShim(path, part)] : []))
        .join(' ');
      const script = `@echo off\r\n${command} %*\r\n`;
      // An identical script isn't written again. A missing or unreadable one compares as
      // different.
      if ((await readFile(path, 'utf8').catch(() => undefined)) === script) continue;
      try {
        await mkdir(dirname(path), { recursive: true });
        await writeFile(path, script);
      } catch (error) {
        return failed(`无法写入 ${path}（${errorMessage(error)}）。`);
      }
      continue;
    }
    const problem = await ensureLink(path, target, platform, {
      clear: error => failed(`无法清除失效的 ${path}（${error}）。`),
      make: error => failed(`无法建立 ${path}（${error}）。`),
    });
    if (problem) return problem;
    // Success from ensureLink says only that the link names the target, so the command is looked
    // up once more through its final path.
    if (!(await pathExists(path)))
      return failed(`${path} 建立后仍不存在，为避免启动时找不到 node/pnpm 拒绝启动。`);
  }
  return null;
}

/** Lets the agent's home find a package of the runtime. Answers why it can't. */
export async function ensurePackageLink(
  homeDir: string,
  runtimeDir: string,
  packageName: string,
  label: string,
  platform = process.platform,
): Promise<string | null> {
  const failed = (text: string) => `${label}自检失败：${text}`;
  const parts = packageName.split('/');
  const source = join(runtimeDir, 'harness', 'node_modules', ...parts);
  const link = join(packagesFolder(homeDir), ...parts);
  // Looks for package.json and not just the folder, which might be there without its contents.
  if (!(await pathExists(join(source, 'package.json'))))
    return failed(`运行时闭包里找不到 ${packageName}（${source}）。${reinstall}`);
  const problem = await ensureLink(link, source, platform, {
    clear: error => failed(`无法清除失效的${label}链接 ${link}（${error}）。`),
    make: error => failed(`无法建立${label}链接 ${link}（${error}）。`),
  });
  if (problem) return problem;
  return (await pathExists(join(link, 'package.json')))
    ? null
    : failed(`${label}链接 ${link} 建立后仍无法解析到 ${packageName}，为避免启动时崩溃拒绝启动。`);
}

export const ensureMarketLink = (homeDir: string, runtimeDir: string, platform = process.platform) =>
  ensurePackageLink(homeDir, runtimeDir, runtimeNames(false).market.packageName, '插件市场', platform);

/** Forgets stored keys that would go before the one in the environment. Answers which they were. */
export async function cleanCredentialArchive(homeDir: string, usesGemini: boolean): Promise<string[]> {
  const path = join(homeDir, '.credentials.yaml');
  const text = await readFile(path, 'utf8').catch(() => undefined);
  // Edits the parsed document, not plain data, so that the other entries and the comments survive
  // the rewrite. One with syntax errors is left as it is, since it can't be turned back into text.
  const archive = text === undefined ? undefined : parseDocument(text);
  if (!archive || archive.errors.length > 0) return [];
  const keys = [
    ['refs', 'PARLO_API_KEY'],
    ...(usesGemini
      ? [
          ['refs', 'GEMINI_API_KEY'],
          ['records', 'llm-pi-ai/google'],
        ]
      : []),
  ];
  // hasIn goes first because deleteIn throws when the document's root isn't a collection, as in an
  // empty file.
  const removed = keys.filter(key => archive.hasIn(key) && archive.deleteIn(key));
  if (removed.length === 0) return [];
  // With lineWidth 0 long values aren't folded over several lines.
  try {
    // Only the user may read the archive.
    await replaceFile(path, part => writeFile(part, archive.toString({ lineWidth: 0 }), { mode: 0o600 }));
    return removed.map(key => key.join('.'));
  } catch {
    // An empty answer therefore means that nothing was removed, whether no such key was stored or
    // the archive couldn't be read, parsed or written.
    return [];
  }
}
