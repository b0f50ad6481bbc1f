import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  type AudioInput,
  type MediaOutput,
  noSourceFile,
  type VideoInput,
} from '@/common/bridge/mediaOpsApi';
import { bytesFromPayload } from '../bytesFromPayload';
import { plainFileName } from '../storage/fileNames';
import type { HostStorage } from '../storage/hostStorage';
import { replaceFile } from '../storage/replaceFile';
import { usableRoot } from '../storage/usableRoot';
import { type Ffmpeg, outputAs } from './ffmpeg';

export interface MediaTools {
  /** ffmpeg, whose runs end with the page that wants them. */
  ffmpeg: Ffmpeg;
  storage: Pick<HostStorage, 'resolveLocalMediaPath' | 'isInsideInstallDir' | 'getInstallDir' | 'presenceOf'>;
  /** Every job's work files lie in it. */
  jobsFolder: string;
}

/** A failure whose answer tells the page more than a text. */
export class JobFailure extends Error {
  constructor(
    message: string,
    readonly marks: {
      needsBytes?: true;
      missing?: string[];
      cancelled?: true;
      code?: string;
      noAudio?: true;
    },
  ) {
    super(message);
  }
}

type WorkPlace = Pick<MediaTools, 'jobsFolder'>;

export async function makeWorkFolder({ jobsFolder }: WorkPlace, name = 'media'): Promise<string> {
  await mkdir(jobsFolder, { recursive: true });
  return mkdtemp(join(jobsFolder, `${name}-`));
}

export const removeWorkFolder = (folder: string) =>
  rm(folder, { recursive: true, force: true }).catch(() => {});

/** Gives a job a folder of its own, which is gone afterwards whatever happened. */
export async function inWorkFolder<Result>(
  place: WorkPlace,
  work: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await makeWorkFolder(place);
  try {
    return await work(folder);
  } finally {
    await removeWorkFolder(folder);
  }
}

/** The page's numbers become part of filter graphs, where a text could say anything. */
export const positive = (value: unknown) =>
  typeof value === 'number' && value > 0 && value < Infinity ? value : undefined;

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

/** The files that a request means: each the one at its address, else its bytes. */
export async function inputFiles(
  { storage }: MediaTools,
  folder: string,
  inputs: readonly (VideoInput & AudioInput)[],
  whenEmpty?: string,
): Promise<string[]> {
  const missing: string[] = [];
  const files = await Promise.all(
    inputs.map(async ({ videoUrl, audioUrl, videoData, audioData }, place) => {
      const address = videoUrl ?? audioUrl;
      const path = address && (await storage.resolveLocalMediaPath(address));
      if (path) return path;
      const bytes = videoData ?? audioData;
      if (bytes != null) return writeInput(join(folder, `input-${place}.bin`), bytes, whenEmpty);
      missing.push(String(address ?? ''));
      return '';
    }),
  );
  if (missing.length > 0) throw new JobFailure(noSourceFile, { needsBytes: true, missing });
  return files;
}

export async function inputFile(
  tools: MediaTools,
  folder: string,
  input: VideoInput & AudioInput,
  whenEmpty?: string,
): Promise<string> {
  const [path = ''] = await inputFiles(tools, folder, [input], whenEmpty);
  return path;
}

export async function outputPath(
  { storage }: MediaTools,
  rootPath: string | undefined,
  folder: 'videos' | 'audios',
  name = '',
): Promise<string> {
  const root = await usableRoot(rootPath, storage);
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

interface Made {
  args: string[];
  format: string;
}

/** Runs ffmpeg for an output that is answered as bytes. */
export async function runToBytes(
  { ffmpeg }: MediaTools,
  folder: string,
  { args, format }: Made,
  limits: { timeoutMs?: number } = {},
): Promise<Buffer> {
  const output = join(folder, 'output');
  await ffmpeg.run([...args, ...outputAs(format, output)], limits);
  return readFile(output);
}

/** Runs ffmpeg for a file of the storage root when the request names one, else for bytes. */
export async function runToPathOrBytes(
  tools: MediaTools,
  folder: string,
  made: Made,
  place: { kind: 'videos' | 'audios'; output: MediaOutput | undefined },
): Promise<{ path: string } | { bytes: Buffer }> {
  const { kind, output } = place;
  if (!output) return { bytes: await runToBytes(tools, folder, made) };
  const path = await outputPath(tools, output.rootPath, kind, output.filename);
  await writeOutput(path, part => tools.ffmpeg.run([...made.args, ...outputAs(made.format, part)]));
  return { path };
}
