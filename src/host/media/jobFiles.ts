import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { VideoInput } from '@/common/bridge/mediaOpsApi';
import { bytesFromPayload } from '../bytesFromPayload';
import { plainFileName } from '../storage/fileNames';
import type { HostStorage } from '../storage/hostStorage';
import { replaceFile } from '../storage/replaceFile';
import { usableRoot } from '../storage/usableRoot';
import { type Ffmpeg, outputAs } from './ffmpeg';

export interface MediaTools {
  ffmpeg: Ffmpeg;
  storage: Pick<HostStorage, 'resolveLocalMediaPath' | 'isInsideInstallDir' | 'getInstallDir'>;
  tempRoot: string;
}

/** A failure whose answer tells the page more than a text. */
export class JobFailure extends Error {
  constructor(
    message: string,
    readonly marks: { needsBytes?: true; cancelled?: true },
  ) {
    super(message);
  }
}

/** Gives a job a folder of its own, which is gone afterwards whatever happened. */
export async function inWorkFolder<Result>(
  { tempRoot }: MediaTools,
  work: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tempRoot, 'tavrel-media-'));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

export async function writeInput(
  path: string,
  payload: unknown,
  whenEmpty = '无效的视频数据',
): Promise<string> {
  const bytes = bytesFromPayload(payload);
  if (!bytes?.length) throw new Error(whenEmpty);
  await writeFile(path, bytes);
  return path;
}

/** The file that a request means: the one at its address, else its bytes. */
export async function inputFile(
  { storage }: MediaTools,
  folder: string,
  { videoUrl, videoData }: VideoInput,
): Promise<string> {
  const path = videoUrl && (await storage.resolveLocalMediaPath(videoUrl));
  if (path) return path;
  if (videoData == null) throw new JobFailure('无法解析本地视频路径', { needsBytes: true });
  return writeInput(join(folder, 'input.bin'), videoData);
}

export function outputPath(
  { storage }: MediaTools,
  rootPath: string | undefined,
  folder: 'videos' | 'audios',
  name = '',
): string {
  const root = usableRoot(rootPath, storage);
  if (/(^|[\\/])\.{0,2}$/.test(name)) throw new Error('非法的输出文件名');
  return join(root, folder, plainFileName(name));
}

/** An older file of that name stays until the new one is whole. */
export async function writeOutput(
  path: string,
  write: (temporary: string) => Promise<unknown>,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, write);
}

/** Runs ffmpeg for an output that is answered as bytes. */
export async function runToBytes(
  { ffmpeg }: MediaTools,
  folder: string,
  args: string[],
  format: string,
  signal?: AbortSignal,
): Promise<Buffer> {
  const output = join(folder, 'output');
  await ffmpeg.run([...args, ...outputAs(format, output)], { signal });
  return readFile(output);
}
