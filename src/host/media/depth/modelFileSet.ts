import { existsSync } from 'node:fs';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createSingleFlight } from '@/common/async';
import type { ModelFileStatus } from '@/common/bridge/depthVideoApi';
import { errorMessage } from '@/common/errors';
import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import { type Artifact, downloadArtifact } from '../../http/downloadArtifact';

const log = createLog('aiModels');

/** Stands in a version's folder once all of its files are there. */
const readyMarker = '.ready';

interface ModelFile extends Artifact {
  /** The file's name in the folder. */
  path: string;
}

export interface ModelFileSetOptions {
  rootDir: string;
  /** Other versions are removed once this one is complete. */
  version: string;
  files: readonly ModelFile[];
  download?: typeof downloadArtifact;
}

export const isSetReady = ({ rootDir, version }: Pick<ModelFileSetOptions, 'rootDir' | 'version'>) =>
  existsSync(join(rootDir, version, readyMarker));

/** Files that are downloaded when they are first needed, and checked byte for byte. */
export function createModelFileSet(options: ModelFileSetOptions) {
  const { rootDir, version, files, download = downloadArtifact } = options;
  const folder = join(rootDir, version);
  const listeners = createListeners<[ModelFileStatus]>();
  const attempts = createSingleFlight<'all', void>();
  const total = files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0) || 1;
  let status: ModelFileStatus = isSetReady(options)
    ? { state: 'ready', percent: 100 }
    : { state: 'idle', percent: 0 };

  function set(next: ModelFileStatus) {
    status = next;
    listeners.call(next);
  }

  async function removeOthers() {
    try {
      for (const name of await readdir(rootDir))
        if (name !== version) await rm(join(rootDir, name), { recursive: true, force: true });
    } catch (error) {
      log.warn('清理旧版本目录失败（不影响使用）：', error);
    }
  }

  async function fetchAll() {
    try {
      let finished = 0;
      await mkdir(folder, { recursive: true });
      for (const { path, ...artifact } of files) {
        await download({
          artifact,
          destPath: join(folder, path),
          signal: new AbortController().signal,
          onProgress({ receivedBytes }) {
            const percent = Math.min(99, Math.floor(((finished + receivedBytes) / total) * 100));
            if (percent > status.percent) set({ state: 'downloading', percent });
          },
        });
        finished += artifact.sizeBytes;
      }
      await writeFile(join(folder, readyMarker), '');
      set({ state: 'ready', percent: 100 });
    } catch (error) {
      log.error('识别模型下载失败：', error);
      return set({ state: 'failed', percent: status.percent, error: errorMessage(error) });
    }
    await removeOthers();
  }

  return {
    getStatus: () => status,
    /** Ends when the set is ready or couldn't be fetched; never fails. */
    async ensure() {
      if (status.state === 'ready') return;
      // At once: whoever asks now must not read how the last attempt ended.
      if (!attempts.isRunning('all')) set({ state: 'downloading', percent: 0 });
      await attempts.run('all', fetchAll);
    },
    onChange: listeners.add,
  };
}

export type ModelFileSet = ReturnType<typeof createModelFileSet>;
