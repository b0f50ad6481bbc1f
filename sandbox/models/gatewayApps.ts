import { z } from 'zod';
import { musicModels } from '@/workbenches/music/model/engines';
import type { SandboxContext } from '../context';
import { frameOf } from '../media/frame';
import type { TalkingHeadWish } from '../media/talkingHead';
import { type TrackName, trackBands } from '../media/tracks';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import type { AddSubmission } from '../submissions';
import { priceOf as priceOfSong } from '../workbenches/music/models';
import { startSplit } from '../workbenches/music/splitSong';
import { startTalkingHead } from './videoResult';

const address = z.string().min(1);
const spoken = { image_url: address, audio_url: address };

const talkRequest = z.strictObject({
  ...spoken,
  model: z.literal('infinitetalk'),
  extra: z.strictObject({ audio_end_time: z.int().positive() }).optional(),
});
const seedanceRequest = z.strictObject({
  ...spoken,
  model: z.string().regex(/seedance/i, 'is no model of app'),
  prompt: z.string().optional(),
  duration: z.number().positive().optional(),
  resolution: z.enum(['480p', '720p', '1080p']).optional(),
});
type TalkRequest = z.output<typeof talkRequest>;
type AppRequest = TalkRequest | z.output<typeof seedanceRequest>;
const isTalk = (body: AppRequest): body is TalkRequest => body.model === 'infinitetalk';

const humanRequest = z.strictObject({
  ...spoken,
  model: z.string().regex(/kling/i, 'is no model of digital-human'),
  prompt: z.string(),
});

const separationRequest = z
  .looseObject({
    model: z.string().min(1),
    url: address.optional(),
    video_url: address.optional(),
    duration: z.int().positive().optional(),
    extra: z
      .looseObject({ model: z.enum(['audio-separation-1', 'audio-separation-2']).optional() })
      .optional(),
  })
  .refine(({ url, video_url }) => url || video_url, 'url: is missing');

/** The length of the sound, as the caller tells it, also when asking for the price. */
function billedSeconds({ headers }: SandboxRequest): number {
  const seconds = Number(headers['x-input-audio-seconds']);
  if (!(seconds > 0)) throw new Refusal('X-Input-Audio-Seconds: is no number of seconds');
  return Math.ceil(seconds);
}

/** Tasks of the maker's gateway that are more than one model: somebody speaks, or a sound is taken apart. */
export function addGatewayAppRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { media, tasks } = context;

  function speak(
    body: { image_url: string; audio_url: string },
    request: SandboxRequest,
    more: Pick<TalkingHeadWish, 'width' | 'height' | 'prompt' | 'seconds'>,
  ) {
    const [picture, sound] = [body.image_url, body.audio_url].map(media.keepSent);
    const wish = { ...more, picture, sound, turnsWithPicture: true };
    return json({ data: startTalkingHead(context, request, body, wish).id });
  }
  const references = ({ image_url, audio_url }: { image_url: string; audio_url: string }) => [
    image_url,
    audio_url,
  ];

  addSubmission<AppRequest>('POST /runninghub/v1/app', {
    schema: ({ json }) => (json().model === 'infinitetalk' ? talkRequest : seedanceRequest),
    references,
    price: body => 0.04 * ((isTalk(body) ? body.extra?.audio_end_time : body.duration) ?? 5),
    answer: (body, request) =>
      isTalk(body)
        ? speak(body, request, { ...frameOf('832x480'), prompt: '数字人' })
        : speak(body, request, {
            ...frameOf(body.resolution),
            prompt: body.prompt || '数字人',
            seconds: body.duration,
          }),
  });

  addSubmission<z.output<typeof humanRequest>>('POST /runninghub/v1/digital-human', {
    schema: humanRequest,
    references,
    price: (_, request) => 0.08 * billedSeconds(request),
    answer: (body, request) => speak(body, request, { ...frameOf('720p'), prompt: body.prompt || '数字人' }),
  });

  addSubmission<z.output<typeof separationRequest>>('POST /runninghub/v1/video-to-audio', {
    schema: separationRequest,
    references: ({ url, video_url }) => [url ?? video_url],
    price(body) {
      if (body.model === musicModels.stems) return priceOfSong(body);
      return body.model === 'vocal-separation' ? 0.02 * (body.duration ?? 5) : 0.1;
    },
    answer(body, request) {
      if (body.model === musicModels.stems) return startSplit(context, body, request);
      const { origin, path } = request;
      const sound = media.keepSent(body.url ?? body.video_url);
      const urlOf = (track: TrackName) => media.add(origin, 'mp3', 'track', { sound, track }, track);
      const kind = body.extra?.model;
      const urls =
        kind === 'audio-separation-2'
          ? [
              media.add(
                origin,
                'zip',
                'trackArchive',
                { sound, tracks: Object.keys(trackBands) as TrackName[] },
                '分轨',
              ),
            ]
          : kind
            ? [
                ...(['人声', '鼓', '贝斯', '吉他', '其他'] as const).map(urlOf),
                media.add(origin, 'mid', 'melody', { key: 60 }, '旋律'),
              ]
            : [urlOf('人声'), urlOf('伴奏')];
      return json({
        data: tasks.start(path, body, urls[0] ?? '', { outcome: urls.map(url => ({ url })) }).id,
      });
    },
  });
}
