import { createLog } from '@/common/log';
import { makerBase } from '@/models/contract/endpoints';
import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
import {
  checkSeedAudioRequest,
  longestReferenceSeconds,
  type SeedAudioResult,
  synthesizeSeedAudio,
} from '@/models/speech/seedAudio';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';

const log = createLog('seed-audio');

const maxBytes = 10 * 1024 * 1024;

/** Stores the speech at once: the upstream's link lapses. What came with the answer doesn't, and is tried again later. */
export async function persistSeedAudio(
  { dataUrl, audioUrl }: Pick<SeedAudioResult, 'audioUrl' | 'dataUrl'>,
  materialize = persistLibraryMedia,
): Promise<{ audioUrl: string; persisted: boolean; error?: unknown }> {
  let error: unknown;
  for (const candidate of new Set([dataUrl, audioUrl])) {
    if (!candidate) continue;
    try {
      const stored = await materialize(candidate, 'audio');
      if (stored !== candidate) return { audioUrl: stored, persisted: true };
      error = new Error('落盘未生效：materialize 原样返回了来源地址');
    } catch (failure) {
      error = failure;
    }
  }
  return { audioUrl: dataUrl || audioUrl, persisted: false, error };
}

export async function generateSeedAudio(
  params: GenerationParams,
): Promise<{ audioUrl: string; duration: number }> {
  const { prompt: text, apiKey, apiEndpoint, order, debugResultId, onPhase } = params;
  const audios = params.audioSourceUrls?.filter(Boolean) ?? [];
  const images = params.imageSourceUrls?.filter(Boolean) ?? [];
  const speaker = audios.length + images.length === 0 ? params.seedAudioVoiceId : undefined;
  const check = checkSeedAudioRequest({
    text,
    audioCount: audios.length,
    imageCount: images.length,
    hasSpeaker: Boolean(speaker),
  });
  if (!check.ok) throw new Error(check.error);

  const host = (urls: string[], kind: 'audio' | 'image', oversizeMessage: string) =>
    hostReferenceMedia(urls, {
      kind,
      maxBytes,
      oversizeMessage,
      onPhase,
      ...(kind === 'audio' && { longestSeconds: longestReferenceSeconds }),
    });
  const audioUrls = await host(audios, 'audio', '参考音频不能超过 10MB，请压缩后重试');
  const [imageUrl] = await host(images, 'image', '参考图不能超过 10MB，请压缩后重试');
  const answer = await synthesizeSeedAudio({
    baseUrl: makerBase(apiEndpoint),
    apiKey,
    order,
    debugResultId,
    params: {
      text,
      speaker,
      audioUrls,
      imageUrl,
      format: params.seedAudioFormat,
      sampleRate: params.seedAudioSampleRate,
      speechRate: params.seedAudioSpeechRate,
      loudnessRate: params.seedAudioLoudnessRate,
      pitchRate: params.seedAudioPitchRate,
      enableSubtitle: false,
    },
  });
  const { audioUrl, persisted, error } = await persistSeedAudio(answer);
  if (!persisted) log.warn('音频落盘失败，稍后再试', error);
  return { audioUrl, duration: answer.originalDuration };
}
