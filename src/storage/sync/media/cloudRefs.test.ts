import { expect, test, vi } from 'vitest';
import { codedError } from '@/common/errors';
import { toCloudRef } from './cloudRefs';

const hash = 'a'.repeat(64);
const [byHash, file] = [`asset://${hash}`, '/pictures/sea.png'];

/** What the desktop knows of the one medium. */
interface Medium {
  path?: string;
  inCloud?: boolean;
  /** Why it can't be queued, and why its upload was given up. */
  refusal?: string;
  failure?: string;
}

let medium: Medium;
let asked: string[];

vi.mock('./downloadQueue', () => ({ queueMediaDownload: () => asked.push('download') }));
vi.mock('../../media/platformMedia', () => ({
  platformMedia: () => ({
    getAssetCacheDir: async () => ({ cacheDir: '/cache' }),
    statAssetFile: async () => ({ success: false }),
  }),
}));
vi.mock('@/platform/platformHost', () => ({
  platformHost: {
    capabilities: { localFiles: true },
    cloudMedia: {
      locate: async () => medium.path,
      isInCloud: async () => medium.inCloud,
      uploadFailed: async () => medium.failure,
      async ensureUploaded({ source }: { source: { path: string } }) {
        if (medium.refusal) throw codedError(medium.refusal, '');
        asked.push(source.path);
        return { hash };
      },
    },
  },
}));

const localOnly = (url: string) => ({ url, mediaState: 'local-only' });

test.each<[string, string, Medium, object, string[]]>([
  ['a file on a drive', 'asset:///C:/a%20b.png', {}, { url: byHash, path: 'C:/a b.png' }, ['C:/a b.png']],
  ['what the cloud has', byHash, { path: file, inCloud: true }, { url: byHash, path: file }, []],
  ['what is not here', byHash, {}, { url: byHash }, ['download']],
  ['a cache entry lost everywhere', `${byHash}.png`, {}, localOnly(byHash), []],
  ['a cache entry lost here', `${byHash}.png`, { inCloud: true }, { url: byHash }, ['download']],
  [
    'a lost file named by its hash',
    `asset:///old/${hash}.png`,
    { refusal: 'FILE_MISSING', inCloud: true },
    { url: byHash },
    [],
  ],
  ['a file too large', `asset://${file}`, { refusal: 'FILE_TOO_LARGE' }, localOnly(''), []],
  ['a failed upload', byHash, { path: file, failure: 'HASH_MISMATCH' }, localOnly(`asset://${file}`), [file]],
])('the reference to %s', async (_, url, known, reference, requests) => {
  [medium, asked] = [known, []];
  expect([await toCloudRef(url), asked]).toEqual([reference, requests]);
});

test('a retry takes up a failed upload, but not one that is too large', async () => {
  const retried = (failure: string) => {
    [medium, asked] = [{ path: file, failure }, []];
    return toCloudRef(byHash, { retryFailed: true });
  };
  expect((await retried('HASH_MISMATCH')).url).toBe(byHash);
  expect((await retried('FILE_TOO_LARGE')).mediaState).toBe('local-only');
});
