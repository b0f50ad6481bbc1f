import { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkMedia } from '../media/limits';
import { Refusal } from '../refusal';
import {
  type ArkContent,
  type ArkPlatform,
  arkContent,
  arkSettings,
  checkRoles,
  unknownArkModel,
} from './arkContent';

/** The platform's own names, each with its date, and what its documentation says that they take. */
interface SeedanceRules {
  resolutions: readonly ('480p' | '720p' | '1080p')[];
  longest: number;
  images: number;
  clips: number;
  /** The longest total of all films, and also that of all sounds. */
  referenceSeconds: number;
  takesSoundAlone?: true;
  takesReferenceType?: true;
}

interface SeedanceBody {
  model: string;
  content: ArkContent;
  ratio?: string;
  omni_reference_task_type?: string;
}

const lighter: SeedanceRules = {
  resolutions: ['480p', '720p'],
  longest: 15,
  images: 9,
  clips: 3,
  referenceSeconds: 15,
};
const second: SeedanceRules = { ...lighter, resolutions: ['480p', '720p', '1080p'] };
const latest: SeedanceRules = {
  ...second,
  longest: 30,
  images: 30,
  clips: 10,
  referenceSeconds: 30,
  takesSoundAlone: true,
  takesReferenceType: true,
};

const atHome: Record<string, SeedanceRules> = {
  'doubao-seedance-2-0-260128': second,
  'doubao-seedance-2-0-fast-260128': lighter,
  'doubao-seedance-2-0-mini-260615': lighter,
  'doubao-seedance-2-5-260628': latest,
};
const overseas: Record<string, SeedanceRules> = {
  'dreamina-seedance-2-0-260128': second,
  'dreamina-seedance-2-0-fast-260128': lighter,
  'dreamina-seedance-2-0-mini-260615': lighter,
  'dreamina-seedance-2-5-260628': latest,
};

const addressesOf = (content: ArkContent, kind: 'image' | 'video' | 'audio') =>
  content.flatMap(item => {
    if (kind === 'image') return item.type === 'image_url' ? item.image_url.url : [];
    if (kind === 'video') return item.type === 'video_url' ? item.video_url.url : [];
    return item.type === 'audio_url' ? item.audio_url.url : [];
  });

/** The request as one model takes it. Others than the platform's own have an endpoint of the account before them. */
export function seedanceRequest(platform: ArkPlatform, model: unknown) {
  const name = String(model);
  const rules =
    (platform === 'home' ? atHome : overseas)[name] ?? (name.startsWith('ep-') ? second : undefined);
  if (!rules) throw unknownArkModel(name);
  return z
    .strictObject({
      model: z.string(),
      content: arkContent,
      ...arkSettings,
      resolution: z.enum(rules.resolutions).optional(),
      duration: z.union([z.literal(-1), z.number().int().min(4).max(rules.longest)]).optional(),
      ...(rules.takesReferenceType && { omni_reference_task_type: z.enum(['auto', 'reference']).optional() }),
    })
    .refine(({ content }) => content[0]?.type === 'text', 'content: the text stands first')
    .superRefine(({ content }, check) => {
      checkRoles(content, check);
      const refuse = (message: string) => check.addIssue({ code: 'custom', path: ['content'], message });
      const [images, films, sounds] = (['image', 'video', 'audio'] as const).map(
        kind => addressesOf(content, kind).length,
      ) as [number, number, number];
      if (images > rules.images || films > rules.clips || sounds > rules.clips) refuse('too many references');
      if (sounds > 0 && images + films === 0 && !rules.takesSoundAlone) {
        refuse('audio can not be the only reference');
      }
    });
}

/**
 * The latest model guesses by the words what is to become of a film, unless it is told. It edits only in the film's own
 * ratio, and says so when the task has begun.
 */
export const isTakenForEdit = ({ model, content, ratio, ...body }: SeedanceBody) =>
  model.includes('seedance-2-5') &&
  body.omni_reference_task_type !== 'reference' &&
  ratio !== 'adaptive' &&
  content.some(({ type }) => type === 'video_url') &&
  content.some(item => item.type === 'text' && /换成|改成|去掉|延长|接着/.test(item.text));

/** Fetches and measures what came along. */
export async function checkSeedanceMedia(
  context: Pick<SandboxContext, 'media'>,
  { model, content }: { model: string; content: ArkContent },
): Promise<void> {
  const most = { ...atHome, ...overseas }[model]?.referenceSeconds ?? 15;
  const edges = { edge: [300, 6000], ratio: [0.4, 2.5] } as const;
  await checkMedia(context, addressesOf(content, 'image'), {
    ...edges,
    megabytes: 30,
    formats: ['jpeg', 'png', 'webp', 'bmp', 'tiff', 'gif', 'heif'],
  });
  const clips = { video: ['mp4', 'mov'], audio: ['wav', 'mp3'] } as const;
  for (const [kind, formats] of Object.entries(clips) as ['video' | 'audio', readonly string[]][]) {
    const heard = await checkMedia(context, addressesOf(content, kind), {
      formats,
      seconds: [2, most],
      ...(kind === 'video'
        ? { ...edges, megabytes: 200, pixels: [407_696, 8_295_044], framesPerSecond: [24, 60] }
        : { megabytes: 15 }),
    });
    if (heard.reduce((sum, { seconds = 0 }) => sum + seconds, 0) > most + 0.5) {
      throw new Refusal(
        `The total duration of ${kind} references exceeds ${most} s`,
        400,
        'InvalidParameter',
      );
    }
  }
}
