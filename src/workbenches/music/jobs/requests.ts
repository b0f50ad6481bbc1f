import { characterCount, firstCharacters } from '@/common/characters';
import { upstreamName } from '@/models/contract/upstreamName';
import { shortestCoverLyrics } from '../model/chains';
import { fitLyrics, musicModels, promptLimits } from '../model/engines';
import type {
  CreateEngine,
  MusicStepName,
  MusicWork,
  RemixEngine,
  RemixMode,
  RemixOptions,
  UploadStepName,
} from '../model/musicWork';

/** The order of a step: a category of the gateway's task API, and the body of the request. */
export interface MusicRequest {
  category: 'text-to-audio' | 'text-to-music' | 'video-to-audio';
  /** As the price list knows it. The body has the gateway's own name. */
  model: string;
  body: Record<string, unknown>;
}

const longestSunoTags = 1000;
const longestSunoTitle = 80;

const soundPrompt = (prompt: string, style: string): string =>
  [prompt.trim(), style.trim()].filter(Boolean).join('；风格：');

/** The style stands first, since a short field may cut the end off. */
const sunoTags = (prompt: string, style: string): string =>
  [style.trim(), prompt.trim()].filter(Boolean).join('；');

const music = (
  model: string,
  body: Record<string, unknown>,
  category: MusicRequest['category'] = 'text-to-music',
): MusicRequest => ({ category, model, body: { model: upstreamName(model), ...body } });

export interface GenerationWish {
  model: CreateEngine;
  prompt: string;
  style: string;
  title: string;
  lyrics: string;
  instrumental: boolean;
  vocalId?: string;
}

function buildMinimaxRequest({ prompt, style, lyrics, instrumental }: GenerationWish): MusicRequest {
  const description = firstCharacters(soundPrompt(prompt, style), promptLimits['minimax-2.6']);
  if (instrumental) {
    const extra = { isInstrumental: true, format: 'mp3' };
    return music(musicModels.minimaxInstrumental, { prompt: description, extra }, 'text-to-audio');
  }
  const song = { lyrics: fitLyrics(lyrics, 'minimax-2.6'), extra: { format: 'mp3' } };
  return music(musicModels.minimaxSong, { prompt: description, ...song }, 'text-to-audio');
}

function buildSunoRequest({ prompt, style, title, lyrics, instrumental }: GenerationWish): MusicRequest {
  const words = instrumental ? '' : fitLyrics(lyrics.trim(), 'suno-v5');
  if (words) {
    return music(musicModels.sunoCustom, {
      prompt: words,
      extra: {
        title: firstCharacters(title.trim() || prompt.trim() || '未命名', longestSunoTitle),
        tags: firstCharacters(sunoTags(prompt, style), longestSunoTags),
      },
    });
  }
  const name = firstCharacters(title.trim(), longestSunoTitle);
  return music(musicModels.sunoSingle, {
    extra: {
      description: firstCharacters(sunoTags(prompt, style), promptLimits['suno-v5']),
      make_instrumental: String(instrumental),
      ...(name && { title: name }),
    },
  });
}

/** One song for each order: left to itself, Mureka makes two, and bills both. */
const murekaExtra = { format: 'mp3', n: 1 };

interface MurekaSongWish {
  lyrics: string;
  /** Isn't sent beside a song to go by: the maker takes one or the other. */
  prompt: string;
  /** The ids of uploads: a song to go by, and a voice to sing with. */
  referenceId?: string;
  vocalId?: string;
}

const buildMurekaSongRequest = ({ lyrics, prompt, referenceId, vocalId }: MurekaSongWish): MusicRequest =>
  music(musicModels.murekaSong, {
    ...(!referenceId && { prompt: firstCharacters(prompt, promptLimits['mureka-v9']) }),
    lyrics: fitLyrics(lyrics, 'mureka-v9'),
    extra: { ...murekaExtra, ...(referenceId && { referenceId }), ...(vocalId && { vocalId }) },
  });

/** Orders a piece without a voice, after a description or an uploaded song. */
const buildMurekaInstrumentalRequest = (wish: { prompt: string } | { instrumentalId: string }) =>
  music(
    musicModels.murekaInstrumental,
    'prompt' in wish
      ? { prompt: firstCharacters(wish.prompt, promptLimits['mureka-v9']), extra: murekaExtra }
      : { extra: { ...murekaExtra, ...wish } },
  );

export type UploadPurpose = 'reference' | 'vocal' | 'instrumental';

export const uploadPurposeOf = (step: UploadStepName): UploadPurpose =>
  step === 'upload-vocal' ? 'vocal' : step === 'upload-instrumental' ? 'instrumental' : 'reference';

export const buildMurekaUploadRequest = (purpose: UploadPurpose, audioUrl: string): MusicRequest =>
  music(musicModels.murekaUpload, { extra: { audioUrl, purpose } });

export const buildCoverPreprocessRequest = (audioUrl: string): MusicRequest =>
  music(musicModels.minimaxCoverPreprocess, { extra: { audioUrl } });

export function buildMusicGenerationRequest(wish: GenerationWish): MusicRequest {
  if (wish.model === 'minimax-2.6') return buildMinimaxRequest(wish);
  if (wish.model === 'suno-v5') return buildSunoRequest(wish);
  const prompt = soundPrompt(wish.prompt, wish.style);
  return wish.instrumental
    ? buildMurekaInstrumentalRequest({ prompt })
    : buildMurekaSongRequest({ lyrics: wish.lyrics, prompt, vocalId: wish.vocalId });
}

type RemixTraits = Pick<RemixOptions, 'mode' | 'keepLyrics'> & Pick<MusicWork, 'style' | 'instrumental'>;

function remixSentence({ mode, keepLyrics, style, instrumental }: RemixTraits, wish: string): string {
  const look = style.trim();
  const stylePart = look && `；风格：${look}`;
  const words = keepLyrics ? '与歌词' : '，按新歌词演唱';
  const texts: Record<RemixMode, string> = {
    melody: `保留原曲旋律${instrumental ? '' : words}，重新编配：${wish}${stylePart}`,
    style: `保留歌曲结构，整体改为：${look || '新的风格'}；${wish}`,
    tempo: `重点改变节奏与律动、鼓组与律动型：${wish}${stylePart}`,
    free: `自由改编，旋律与编曲可以明显变化：${wish}${stylePart}`,
  };
  return texts[mode] + (instrumental ? '；纯音乐，不要人声' : '');
}

/** The characters that a remix leaves for the user's description. */
export const remixPromptRoom = (traits: RemixTraits, engine: RemixEngine): number =>
  Math.max(0, promptLimits[engine] - characterCount(remixSentence(traits, '')));

/** The words that tell a model about the change. Where they are too long, the description gives way. */
export const buildRemixPrompt = (
  { prompt, ...traits }: RemixTraits & { prompt: string },
  engine: RemixEngine = 'minimax-cover',
): string => remixSentence(traits, firstCharacters(prompt.trim(), remixPromptRoom(traits, engine)));

export interface CoverWish {
  audioUrl: string;
  prompt: string;
  /** Are sung only with the song's features. Without them the model hears the song's own. */
  lyrics?: string;
  coverFeatureId?: string;
}

export function buildCoverRequest({
  audioUrl,
  prompt,
  lyrics = '',
  coverFeatureId,
}: CoverWish): MusicRequest {
  const words = coverFeatureId ? fitLyrics(lyrics, 'minimax-cover') : '';
  if (coverFeatureId && characterCount(words) < shortestCoverLyrics)
    throw new Error(`换词翻唱需要至少 ${shortestCoverLyrics} 字的歌词`);
  return music(musicModels.minimaxCover, {
    prompt: firstCharacters(prompt, promptLimits['minimax-cover']),
    ...(words && { lyrics: words }),
    extra: { audioUrl, format: 'mp3', ...(coverFeatureId && { coverFeatureId }) },
  });
}

export function buildStemsRequest(url: string, mode: string): MusicRequest {
  const extra = { model: mode === '12' ? 'audio-separation-2' : 'audio-separation-1' };
  return music(musicModels.stems, { url, extra }, 'video-to-audio');
}

interface RemixWish
  extends Omit<RemixOptions, 'tempo'>,
    Pick<MusicWork, 'engine' | 'prompt' | 'style' | 'lyrics' | 'instrumental'> {
  /** Where the cover model finds the song. */
  audioUrl: string;
  /** The ids that the steps before have answered. */
  resultOf(step: MusicStepName): string | undefined;
}

export function buildRemixRequest({ engine, lyrics, audioUrl, resultOf, ...wish }: RemixWish): MusicRequest {
  if (engine === 'minimax-cover') {
    const coverFeatureId = resultOf('cover-preprocess');
    return buildCoverRequest({ audioUrl, prompt: buildRemixPrompt(wish), lyrics, coverFeatureId });
  }
  const instrumentalId = resultOf('upload-instrumental');
  if (instrumentalId) return buildMurekaInstrumentalRequest({ instrumentalId });
  const singer = wish.keepVoice ? '沿用原唱的音色。' : '';
  return buildMurekaSongRequest({
    lyrics,
    prompt: singer + buildRemixPrompt({ ...wish, keepLyrics: false }, 'mureka-v9'),
    referenceId: resultOf('upload-reference'),
    vocalId: resultOf('upload-vocal'),
  });
}
