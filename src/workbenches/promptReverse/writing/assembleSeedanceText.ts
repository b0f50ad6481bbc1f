import { isRecord } from '@/common/isRecord';
import { isEmptyValue, numberOr, secondsText, textOf } from '../model/values';
import type { Analysis, PromptStoryboard } from '../records';
import { removeCaptionQuotes } from './captions/removeCaptionQuotes';
import { stripSubtitleWording } from './phrases';

export interface ClosingTexts {
  lightingGuidance: string;
  voiceGuidance: string;
  bgmOff: string;
}

function sourceText({ source_geometry: geometry, duration_ms }: Analysis): string {
  const sentences: string[] = [];
  if (isRecord(geometry)) {
    const { width, height, aspect_ratio: ratio, orientation } = geometry;
    if (![width, height, ratio].some(isEmptyValue)) {
      sentences.push(
        `原片 ${width}×${height} 像素，画幅 ${ratio}（${orientation}）；保持原比例与构图，不拉伸、不裁切`,
      );
    }
  }
  const duration = numberOr(duration_ms, 0);
  if (duration > 0) {
    sentences.push(
      `原片总时长 ${secondsText(duration)} 秒；按下方各分镜的时间顺序保留全部内容，不压缩镜头节奏`,
    );
  }
  return sentences.length > 0 ? `【原片规格】${sentences.join('。')}。\n\n` : '';
}

function shotText({ number, estimated_seconds: seconds, prompt }: PromptStoryboard, index: number): string {
  const name = String(Math.trunc(numberOr(number, 0)) || index + 1).padStart(2, '0');
  return `分镜 ${name}｜预估 ${numberOr(seconds, 0) || '-'} 秒\n${textOf(prompt)}`;
}

/** Joins a film's prompts into one text. */
export function assembleSeedanceText(
  prompts: readonly PromptStoryboard[],
  analysis: Analysis,
  { lightingGuidance, voiceGuidance, bgmOff }: ClosingTexts,
): string {
  const closing = analysis.bgm_enabled === false ? `\n\n${bgmOff}` : '';
  const shots = prompts.map(shotText).join('\n\n');
  const text = `${sourceText(analysis)}${shots}\n\n${lightingGuidance}\n${voiceGuidance}${closing}`.trim();
  if (analysis.subtitles_enabled === true) return text;
  return stripSubtitleWording(removeCaptionQuotes(text, analysis), { subtitlesEnabled: false });
}
