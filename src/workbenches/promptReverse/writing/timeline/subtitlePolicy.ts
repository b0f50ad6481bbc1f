/*
 * Settles which subtitles and caption texts an analysis keeps, changing it in place. Captions
 * leave the shots' lists of visible text in either case. With subtitles off, the shots' subtitles
 * and the warnings about them are cleared. With subtitles on, each shot's list is checked against
 * its confirmed time span, and what is refused becomes both an uncertainty and a warning under the
 * shot's number.
 */
import { canonicalJson } from '@/common/canonicalJson';
import { confirmedSpan, recordsIn, textsIn } from '../../model/values';
import type { Analysis, Storyboard, SubtitleSegment } from '../../records';
import { captionTexts, isCaptionText } from '../captions/captionTexts';
import { subtitleWarnings, validateSubtitle } from '../captions/subtitles';

function dropWarnings(analysis: Analysis, shots: readonly Storyboard[]): void {
  // Gathered before the lists are emptied below. A shot's doubt can stand among the warnings with
  // its number, “分镜 1：太小” for “太小”, so both forms are dropped.
  const dropped = new Set([
    ...textsIn(analysis.subtitle_uncertainties),
    ...shots.flatMap((shot, index) => [
      ...textsIn(shot.subtitle_uncertainties),
      ...subtitleWarnings(shot, index + 1),
    ]),
  ]);
  analysis.subtitle_uncertainties = [];
  for (const shot of shots) shot.subtitle_uncertainties = [];
  analysis.warnings = textsIn(analysis.warnings).filter(text => !dropped.has(text));
}

function readSubtitles(shot: Storyboard, given: unknown) {
  const refuse = (reason: string) => ({ segments: [], refusals: [reason] });
  if (given === undefined) return refuse('字幕分析未完成：缺少 subtitles 字段，未生成字幕。');
  if (!Array.isArray(given)) return refuse('字幕分析未完成：字幕列表结构无效，未生成字幕。');
  const span = confirmedSpan(shot);
  // An empty list needs no confirmed times: it says that there are no subtitles, which is no
  // refusal.
  if (!span)
    return given.length > 0 ? refuse('分镜时间未确认，未生成字幕。') : { segments: [], refusals: [] };
  const checked = given.map(value => validateSubtitle(value, span));
  const segments = new Map<string, SubtitleSegment>();
  for (const { segment } of checked) {
    if (!segment) continue;
    const { evidence: _, ...shown } = segment;
    // The key leaves out the evidence, so segments that differ only in that count as one, and the
    // first stays.
    const key = canonicalJson(shown);
    if (!segments.has(key)) segments.set(key, segment);
  }
  return {
    segments: [...segments.values()].sort(
      (one, other) => one.start_ms - other.start_ms || one.end_ms - other.end_ms,
    ),
    refusals: checked.flatMap(({ reason }) => (reason ? `${reason}，未生成该段字幕。` : [])),
  };
}

/**
 * Keeps only confirmed subtitles, and only if the user wants them. Removes captions from the lists of text in the
 * picture.
 */
export function applySubtitlePolicy(analysis: Analysis, enabled: boolean): void {
  analysis.excluded_caption_texts = captionTexts(analysis);
  analysis.subtitles_enabled = enabled;
  analysis.subtitle_policy = { version: 1, enabled, source: 'visible_original_only' };
  const shots: Storyboard[] = recordsIn(analysis.storyboards);
  if (!enabled) dropWarnings(analysis, shots);
  const found: string[] = [];
  for (const [index, shot] of shots.entries()) {
    if (Array.isArray(shot.visible_texts)) {
      shot.visible_texts = shot.visible_texts.filter(text => !isCaptionText(text, shot));
    }
    // Read before the reset, which has to happen even when subtitles are off.
    const given = shot.subtitles;
    shot.subtitles = [];
    if (!enabled) continue;
    const { segments, refusals } = readSubtitles(shot, given);
    shot.subtitles = segments;
    found.push(
      ...subtitleWarnings(shot, index + 1),
      ...refusals.map(reason => `分镜 ${index + 1}：${reason}`),
    );
  }
  if (!enabled) return;
  // The uncertainties may already hold some of these texts, and the set keeps each once.
  const uncertainties = [...new Set([...textsIn(analysis.subtitle_uncertainties), ...found])];
  analysis.subtitle_uncertainties = uncertainties;
  if (uncertainties.length === 0) return;
  analysis.warnings = [...new Set([...textsIn(analysis.warnings), ...uncertainties])];
}
