import type { Caption, CaptionStyle, SubtitleParseResult } from '../records';
import { type AssFields, convertAssStyle, fromSsaStyle, type ScriptInfo } from './assStyle';
import { linesOf, parseClockTime } from './lines';

/** The last field keeps its commas. Nothing when fields are missing. */
function fieldsOf(names: string[], text: string): AssFields | undefined {
  const values = text.trim().split(',');
  if (values.length < names.length) return undefined;
  const last = names.length - 1;
  return Object.fromEntries(
    names.map((name, at) => [name, at < last ? values[at] : values.slice(at).join(',')]),
  );
}

/** Letters after a "\p1" tag are no text but the outline of a drawing. */
const overrideTags = /\{[^{}]*\\p[1-9][^{}]*\}[^{]*|\{[^{}]*\}/g;

export function parseAss({ input }: { input: string }): SubtitleParseResult {
  const scriptInfo: ScriptInfo = { playResX: 384, playResY: 288 };
  const styles = new Map<string, CaptionStyle>();
  const captions: Caption[] = [];
  const count = { skipped: 0, tagged: 0, withEffect: 0, styleless: 0, otherEvents: 0, oddStyles: 0 };
  let section = '';

  function addStyle(fields?: AssFields) {
    const name = fields?.name?.trim().toLowerCase();
    if (!fields || !name) return;
    const written = section === 'v4 styles' ? fromSsaStyle(fields) : fields;
    const { style, hasUnsupportedFeatures } = convertAssStyle({ style: written, scriptInfo });
    styles.set(name, style);
    if (hasUnsupportedFeatures) count.oddStyles++;
  }

  function readDialogue({
    start,
    end,
    text: written = '',
    effect,
    style = '',
  }: AssFields = {}): Caption | undefined {
    const startTime = parseClockTime(start);
    const duration = parseClockTime(end) - startTime;
    if (!(duration > 0)) return undefined;
    const bare = written.replace(overrideTags, '');
    if (bare !== written) count.tagged++;
    const text = bare.replace(/\\n/gi, '\n').replaceAll('\\h', ' ').trim();
    if (!text) return undefined;
    if (effect?.trim()) count.withEffect++;
    const name = style.trim().toLowerCase();
    if (name && !styles.has(name)) count.styleless++;
    return { text, startTime, duration, style: styles.get(name) ?? styles.get('default') };
  }

  let format: string[] | undefined;
  for (const line of linesOf(input)) {
    const heading = /^\[(.*)\]$/.exec(line)?.[1];
    if (heading !== undefined) [section, format] = [heading.trim().toLowerCase(), undefined];
    const [, written, value = ''] = /^([^;[][^:]*):(.*)$/.exec(line) ?? [];
    const key = written?.trim().toLowerCase();
    if (!key) continue;
    if (section === 'script info') {
      if (key === 'playresx' && Number(value) > 0) scriptInfo.playResX = Number(value);
      if (key === 'playresy' && Number(value) > 0) scriptInfo.playResY = Number(value);
    } else if (key === 'format') format = value.split(',').map(name => name.trim().toLowerCase());
    else if (format && key === 'style' && section.includes('styles')) addStyle(fieldsOf(format, value));
    else if (format && section === 'events' && key !== 'dialogue') count.otherEvents++;
    else if (format && section === 'events') {
      const caption = readDialogue(fieldsOf(format, value));
      if (caption) captions.push(caption);
      else count.skipped++;
    }
  }

  const warnings = [
    count.tagged && `已从 ${count.tagged} 条字幕中移除不支持的 ASS 内联样式标签。`,
    count.withEffect && `已忽略 ${count.withEffect} 条字幕上的 ASS 特效。`,
    count.styleless && `有 ${count.styleless} 条字幕引用了缺失的 ASS 样式，已回落为默认字幕样式。`,
    count.otherEvents && `已忽略 ${count.otherEvents} 条非对白的 ASS 事件。`,
    count.oddStyles && '已忽略不支持的 ASS 样式特性（描边、阴影、旋转、缩放等）。',
  ].filter(warning => warning !== 0);
  return { captions, skippedCueCount: count.skipped, warnings };
}
