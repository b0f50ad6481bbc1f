import { readFileSync } from 'node:fs';
import { startGateways } from '@tests/builders/gateways';
import { openMediaHost } from '@tests/builders/hostMedia';
import { orderDevice } from '@tests/builders/orderBook';
import { afterAll, expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import { deriveRemixView } from '../compose/draft/remixView';
import { findErrors, remixWish } from '../compose/draft/requests';
import { parseStoredDraft } from '../compose/draft/songDraft';
import { asMp3 } from '../media/musicFiles';
import type { MusicWork } from '../model/musicWork';
import { remixModes } from '../model/remixRules';
import { externalSong } from '../model/sources';
import { createMusicJobRunner } from './createMusicJobRunner';
import { createMusicGatewayClient } from './gatewayClient';

const gateways = startGateways({ taskSeconds: 0.001 });
const host = openMediaHost();
afterAll(host.close);

const forever = () => new Promise<never>(() => {});

function openRunner() {
  const access = async () => ({ apiKey: gateways.key, apiEndpoint: '', baseUrl: gateways.address });
  const { book } = orderDevice().openPage({ accessOf: access });
  const store = createPersistentCollection<MusicWork>({
    tag: 'musicSongs',
    persistence: { loadAll: async () => [], put: async () => {}, remove: async () => {} },
    failureMessage: '',
  });
  let uploads = 0;
  const runner = createMusicJobRunner({
    book,
    store,
    now: Date.now,
    rand: Math.random,
    api: createMusicGatewayClient({
      intervalMs: 1,
      async upload([url = '']) {
        const place = `${gateways.address}/storage/open/sound-${++uploads}`;
        await fetch(place, { method: 'PUT', body: readFileSync(decodeURI(url.replace('asset://', ''))) });
        return [place];
      },
    }),
    media: {
      asMp3: (audio, length, seconds) =>
        asMp3(audio, length, seconds, {
          async edit({ assetUrl }, { action: _, ...edit }) {
            const { rootPath } = host;
            const { outputs } = await host.call('editAudio', { audioUrl: assetUrl, rootPath, ...edit });
            return { assetUrl: toAssetUrl(outputs[0].path) };
          },
        }),
      persistRemoteAudio: async url => ({ assetUrl: url }),
      analyzeAudio: async () => ({}),
      stretchAudio: forever,
    },
    text: { genLyrics: forever, genTitle: forever, suggestBpm: forever },
    withLock: (_, work) => work(),
  });
  return { runner, store };
}

const sounds = [
  ['mp3', 3],
  ['m4a', 40],
  ['wav', 470],
] as const;

test.each(sounds)(
  'a remix of a %s of %i s is taken, or the form says before what is wrong',
  async (format, seconds) => {
    const { runner, store } = openRunner();
    const assetUrl = toAssetUrl(host.make(`${seconds}.${format}`, [`sine=d=${seconds}`], '-ar 16000 -ac 2'));
    const { draft } = parseStoredDraft({ draft: { prompt: '改成爵士钢琴' } });
    const outcomes: unknown[] = [];
    for (const instrumental of [false, true]) {
      const lyrics = instrumental ? '' : '[主歌]\n青石板路湿了又干\n撑伞的人慢慢走';
      const facts = {
        title: '雨巷',
        lyrics,
        instrumental,
        audio: { assetUrl },
        durationSec: seconds,
        bpm: 100,
      };
      const source = externalSong('external:a:1', 1, facts);
      for (const { id: mode } of remixModes) {
        const view = deriveRemixView({ ...draft, mode }, source, false);
        const { ref, ...errors } = findErrors({ page: 'remix', draft, view, source, textModelId: null });
        expect(errors).toEqual({});
        if (ref) {
          outcomes.push(ref);
          continue;
        }
        const id = await runner.startRemix({ ...remixWish(draft, view), source, textModelId: null });
        await runner.settled(id);
        const { status, failRaw } = store.get(id) ?? {};
        outcomes.push(failRaw ?? status);
      }
    }
    const [short, long] = ['请先截取 6 秒至 6 分钟', '参考音乐至少需要 30 秒'];
    const each = {
      3: [short, short, short, long],
      40: Array(4).fill('done'),
      470: [short, short, short, 'done'],
    }[seconds];
    expect(outcomes).toEqual([...(each ?? []), ...(each ?? [])]);
  },
);
