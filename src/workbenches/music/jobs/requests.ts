import { characterCount, firstCharacters } from '@/common/characters';
import { upstreamName } from '@/models/contract/upstreamName';
import { shortestCoverLyrics } from '../model/chains';
import { fitLyrics, musicModels } from '../model/engines';
import type { CreateEngine, RemixMode, UploadStepName } from '../model/musicWork';

/** The order of a step: a category of the gateway's task API, and the body of the request. */
export interface MusicRequest {
  category: 'text-to-audio' | 'text-to-music' | 'video-to-audio';
  body: Record<string, unknown>;
}

/** Descriptions are cut to these lengths. */
const longestPrompt = 2000;
const longestSunoDescription = 400;
const longestSunoTags = 1000;
const longestSunoTitle = 80;

const soundPrompt = (prompt: string, style: string): string =>
  [prompt.trim(), style.trim()].filter(Boolean).join('；风格：');

const music = (
  model: string,
  body: Record<string, unknown>,
  category: MusicRequest['category'] = 'text-to-music',
): MusicRequest => ({ category, body: { model: upstreamName(model), ...body } });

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
  const description = firstCharacters(soundPrompt(prompt, style), longestPrompt);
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
        tags: firstCharacters(style.trim() || prompt.trim(), longestSunoTags),
      },
    });
  }
  const name = firstCharacters(title.trim(), longestSunoTitle);
  return music(musicModels.sunoSingle, {
    extra: {
      description: firstCharacters(soundPrompt(prompt, style), longestSunoDescription),
      make_instrumental: String(instrumental),
      ...(name && { title: name }),
    },
  });
}

export interface MurekaSongWish {
  lyrics: string;
  prompt: string;
  /** The ids of uploads: a song to go by, and a voice to sing with. */
  referenceId?: string;
  vocalId?: string;
}

export const buildMurekaSongRequest = ({
  lyrics,
  prompt,
  referenceId,
  vocalId,
}: MurekaSongWish): MusicRequest =>
  music(musicModels.murekaSong, {
    prompt: firstCharacters(prompt, longestPrompt),
    lyrics: fitLyrics(lyrics, 'mureka-v9'),
    extra: { format: 'mp3', ...(referenceId && { referenceId }), ...(vocalId && { vocalId }) },
  });

/** Orders a piece without a voice, after a description or an uploaded song. */
export const buildMurekaInstrumentalRequest = (
  wish: { prompt: string } | { instrumentalId: string },
): MusicRequest =>
  'prompt' in wish
    ? music(musicModels.murekaInstrumental, {
        prompt: firstCharacters(wish.prompt, longestPrompt),
        extra: { format: 'mp3' },
      })
    : music(musicModels.murekaInstrumental, {
        extra: { format: 'mp3', instrumentalId: wish.instrumentalId },
      });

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

/** The words that tell a cover model about the change. */
export function buildRemixPrompt(mode: RemixMode, prompt: string, style: string, newLyrics = false): string {
  const [wish, look] = [prompt.trim(), style.trim()];
  const stylePart = look && `；风格：${look}`;
  const texts: Record<RemixMode, string> = {
    melody: `${newLyrics ? '保留原曲旋律，按新歌词演唱' : '保留原曲旋律与歌词'}，重新编配：${wish}${stylePart}`,
    style: `保留歌曲结构，整体改为：${look || '新的风格'}；${wish}`,
    tempo: `重点改变节奏与律动、鼓组与律动型：${wish}${stylePart}`,
    free: `自由改编，旋律与编曲可以明显变化：${wish}${stylePart}`,
  };
  return firstCharacters(texts[mode], longestPrompt);
}

interface MurekaRemixWish {
  mode: RemixMode;
  keepVoice: boolean;
  prompt: string;
  style: string;
}

export const buildMurekaRemixPrompt = ({ mode, keepVoice, prompt, style }: MurekaRemixWish): string =>
  firstCharacters(
    `${keepVoice ? '沿用原唱的音色。' : ''}${buildRemixPrompt(mode, prompt, style, true)}`,
    longestPrompt,
  );

export interface CoverWish {
  audioUrl: string;
  prompt: string;
  lyrics?: string;
  coverFeatureId?: string;
}

export function buildCoverRequest({
  audioUrl,
  prompt,
  lyrics = '',
  coverFeatureId,
}: CoverWish): MusicRequest {
  const fitting = fitLyrics(lyrics, 'minimax-cover');
  const words = characterCount(fitting) >= shortestCoverLyrics ? fitting : '';
  if (coverFeatureId && !words) throw new Error(`换词翻唱需要至少 ${shortestCoverLyrics} 字的歌词`);
  return music(musicModels.minimaxCover, {
    prompt: firstCharacters(prompt, longestPrompt),
    ...(words && { lyrics: words }),
    extra: { audioUrl, format: 'mp3', ...(coverFeatureId && { coverFeatureId }) },
  });
}

export function buildStemsRequest(url: string, mode: string): MusicRequest {
  const extra = { model: mode === '12' ? 'audio-separation-2' : 'audio-separation-1' };
  return music(musicModels.stems, { url, extra }, 'video-to-audio');
}
