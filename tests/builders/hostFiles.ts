import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { HostPaths, HostServices } from '@/host/services';
import { createHostStorage } from '@/host/storage/hostStorage';

/** The folders of a machine on which a storage root is chosen, for one test. */
export async function openHostFiles(desktop: Partial<HostServices['desktop']> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-files-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const names = ['userData', 'browserProfile', 'documents', 'downloads', 'jobs', 'install', 'pages'] as const;
  const paths = Object.fromEntries(names.map(name => [name, join(folder, name)])) as unknown as HostPaths;
  const root = join(folder, 'root');
  await mkdir(root);
  await mkdir(paths.install);

  const storage = createHostStorage(paths);
  await storage.setRoot(root);
  const services = { paths, storage, desktop, getFfmpegPath: () => 'ffmpeg' } as HostServices;
  return {
    folder,
    root,
    paths,
    storage,
    services,
    /** Writes a file below the folder and answers its path. */
    async put(name: string, content: string | Uint8Array = name) {
      const path = join(folder, name);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, content);
      return path;
    },
  };
}
