import { startGateways } from '@tests/builders/gateways';
import sharp from 'sharp';
import { beforeAll, expect, it, vi } from 'vitest';
import { wavFile } from '@/common/wav';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';
import { buildPromptReverseConfig } from '../config/config';
import type { ExtractedFrame, MediaBridge } from '../media/bridge';
import type { PromptReverseCheckpoint, PromptReverseOptions } from '../records';
import type { VideoRun } from './runs';
import { runVideo } from './runVideo';

vi.mock('@/platform/telemetry/trackEvent');

const gateways = startGateways();

let picture = '';
beforeAll(async () => {
  const size = { width: 320, height: 208 };
  const jpeg = await sharp({ create: { ...size, channels: 3, background: '#3060c0' } })
    .jpeg()
    .toBuffer();
  picture = `data:image/jpeg;base64,${jpeg.toString('base64')}`;
});

const rate = 8000;
/** Tones with pauses, like somebody who speaks. */
const speech = (seconds: number) =>
  Int16Array.from({ length: seconds * rate }, (_, at) =>
    at % rate < rate / 2 ? 8000 * Math.sin((at * 2 * Math.PI * 220) / rate) : 0,
  );

interface Film {
  durationMs: number;
  cuts?: number[];
  hasAudio?: boolean;
}

function openFilm({ durationMs, cuts = [], hasAudio = false }: Film) {
  const frameAt = (tsMs: number, index: number): ExtractedFrame => ({
    index,
    tsMs,
    dataUrl: picture,
    width: 320,
    height: 180,
  });
  const media = {
    probe: vi.fn(async () => ({
      durationMs,
      width: 1920,
      height: 1080,
      rotation: 0,
      hasAudio,
      videoCodec: 'h264',
      audioCodec: hasAudio ? 'aac' : '',
    })),
    sceneScoresOutput: vi.fn<MediaBridge['sceneScoresOutput']>(async () =>
      cuts.map(cut => `frame:1 pts_time:${cut / 1000}\nlavfi.scene_score=0.6`).join('\n'),
    ),
    extractFrames: vi.fn(async (times: readonly number[]) => times.map(frameAt)),
    extractAudio: vi.fn(async () => {
      const file = wavFile([speech(durationMs / 1000)], rate);
      const base64 = Buffer.from(await file.arrayBuffer()).toString('base64');
      return { dataUrl: `data:audio/wav;base64,${base64}`, bytes: file.size };
    }),
    cancel: vi.fn(async () => {}),
    cleanup: vi.fn(async () => {}),
  };
  return media satisfies MediaBridge;
}

const defaults: PromptReverseOptions = {
  sceneMode: 'general',
  targetModel: 'seedance-2.0',
  subtitlesEnabled: false,
};

function start(film: Film, run: Partial<VideoRun> = {}) {
  const media = openFilm(film);
  const { options = defaults } = run;
  const saved: PromptReverseCheckpoint[] = [];
  const onProgress = vi.fn();
  const onAnalysisReady = vi.fn();
  const result = runVideo(
    {
      videoUrl: 'asset:film.mp4',
      media,
      cfg: buildPromptReverseConfig({ options }),
      options,
      signal: new AbortController().signal,
      onCheckpoint: checkpoint => void saved.push(structuredClone(checkpoint)),
      onKeyframesReady: async references => references.map(({ name }) => `asset:${name}.jpg`),
      onProgress,
      onAnalysisReady,
      ...run,
    },
    {
      apiKey: gateways.key,
      apiEndpoint: gateways.address,
      quality: async () => 1,
      renderSheet: async () => picture,
      referenceImage: async dataUrl => ({ dataUrl, width: 320, height: 180 }),
      transcribe: request =>
        transcribeInParts(request, {
          split: async audio => [{ audio, offsetSec: 0, durationSec: film.durationMs / 1000 }],
        }),
    },
  );
  return { result, media, saved, onProgress, onAnalysisReady };
}

it('writes the prompts of a film with two cuts, and knows its words', async () => {
  const { result, media } = start({ durationMs: 12_000, cuts: [4000, 8000], hasAudio: true });
  const { prompts, promptSource, references } = await result;
  expect(prompts.pure.displayText).toContain('分镜 03｜预估 4 秒');
  expect(promptSource).toBe('adapter');
  expect(references).toHaveLength(3);
  expect(media.cleanup).toHaveBeenCalledOnce();
});
