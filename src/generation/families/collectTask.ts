import { apiService } from '@/models/apiService/apiService';
import { makerBase } from '@/models/contract/endpoints';
import type { OnProgress, PollType } from '@/models/contract/generationParams';
import { pollMjImagine } from '@/models/image/midjourney/mjImagine';
import { midjourneyProvider } from '@/models/providers/registry';
import { pollGatewayTaskUrl } from '@/models/tasks/gatewayTask';
import { pollImageTask } from '@/models/tasks/imageTask';
import type { AudioResult } from '../records';
import type { RunResult } from '../runner/dispatchContract';
import { collectGatewaySound } from './audio/gatewaySound';
import { collectSeparatedSounds, isSeparationModel } from './audio/separation';
import { collectSunoLyrics, collectSunoSong } from './audio/suno';
import { collectLipSync } from './video/lipSync';

interface Waiting {
  taskId: string;
  /** The internal model id. */
  model: string;
  /** The run's prompt. */
  prompt: string;
  apiKey: string;
  apiEndpoint: string;
  onProgress?: OnProgress;
}

interface Road {
  /** The kind of medium that the task makes. */
  mode: 'IMAGE' | 'VIDEO' | 'AUDIO';
  collect(waiting: Waiting): Promise<RunResult>;
}

const picture = (wait: (waiting: Waiting) => Promise<string>): Road => ({
  mode: 'IMAGE',
  collect: async waiting => ({ media: { mediaUrl: await wait(waiting), mediaType: 'image' } }),
});
const film = (wait: (waiting: Waiting) => Promise<string>): Road => ({
  mode: 'VIDEO',
  collect: async waiting => ({ media: { mediaUrl: await wait(waiting), mediaType: 'video' } }),
});
const sound = (wait: (waiting: Waiting, taskId: string) => Promise<AudioResult>): Road => ({
  mode: 'AUDIO',
  collect: async waiting => ({ sound: await wait(waiting, waiting.taskId) }),
});
const usualFilm = film(({ taskId, apiKey, apiEndpoint, onProgress }) =>
  apiService.pollResult(taskId, apiKey, apiEndpoint, onProgress),
);

const roads: Record<PollType, Road> = {
  'tavrel-video': usualFilm,
  'grok-video': usualFilm,
  'kling-text2video': usualFilm,
  'kling-image2video': usualFilm,
  'kling-omni-video': usualFilm,
  'kling-lip-sync': film(collectLipSync),
  'gateway-image': picture(({ taskId, apiKey, apiEndpoint, onProgress }) =>
    pollGatewayTaskUrl(makerBase(apiEndpoint), apiKey, taskId, 'image', onProgress),
  ),
  'draw-image': picture(({ taskId, apiKey, apiEndpoint, onProgress }) =>
    pollImageTask(taskId, apiKey, apiEndpoint, { onProgress }),
  ),
  midjourney: {
    mode: 'IMAGE',
    async collect({ taskId, apiKey, apiEndpoint }) {
      const base = midjourneyProvider.getBaseUrl(apiEndpoint);
      const { url, buttons = [] } = await midjourneyProvider.pollTask(taskId, apiKey, base);
      return { media: { mediaUrl: url, mediaType: 'image', midjourney: { taskId, buttons } } };
    },
  },
  'mj-imagine': {
    mode: 'IMAGE',
    collect: async ({ taskId, apiEndpoint, ...call }) => ({
      images: await pollMjImagine(makerBase(apiEndpoint), taskId, call),
    }),
  },
  'gateway-audio': sound((waiting, taskId) =>
    (isSeparationModel(waiting.model) ? collectSeparatedSounds : collectGatewaySound)(waiting, taskId),
  ),
  'suno-music': sound(collectSunoSong),
  'suno-lyrics': sound(collectSunoLyrics),
};

/** Waits for a stored task, which an earlier page has ordered, and answers what the run itself would have brought. */
export const collectTask = (pollType: PollType, waiting: Waiting): Promise<RunResult> =>
  roads[pollType].collect(waiting);

export const modeOfTask = (pollType: PollType): Road['mode'] => roads[pollType].mode;

export const isPollType = (value: unknown): value is PollType =>
  typeof value === 'string' && Object.hasOwn(roads, value);
