import { isRecord } from '@/common/isRecord';
import type { Question } from '../../models/textAnswer';

export type Asked = Record<string, unknown>;

export type QuestionKind =
  | 'image'
  /** A sheet of frames from one stretch of a film. */
  | 'window'
  /** A single frame of one shot. */
  | 'shot'
  | 'motion'
  | 'performance'
  | 'transcription'
  | 'audio-review'
  | 'music'
  | 'image-prompt'
  | 'video-prompt';

function endOfObject(text: string, start: number): number {
  let depth = 0;
  let isInText = false;
  for (let at = start; at < text.length; at++) {
    const character = text[at];
    if (isInText) {
      if (character === '\\') at++;
      else if (character === '"') isInText = false;
    } else if (character === '"') isInText = true;
    else if (character === '{') depth++;
    else if (character === '}' && --depth === 0) return at + 1;
  }
  return -1;
}

/** The JSON objects that stand in a text, in their order. */
function objectsIn(text: string): Asked[] {
  const found: Asked[] = [];
  for (let at = text.indexOf('{'); at >= 0; at = text.indexOf('{', at)) {
    const end = endOfObject(text, at);
    try {
      const value: unknown = JSON.parse(text.slice(at, end));
      if (isRecord(value)) found.push(value);
      at = end;
    } catch {
      at++;
    }
  }
  return found;
}

const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;

/** Reads a question of this feature from the JSON inside it; nothing when another feature asks. */
export function readQuestion({
  text,
  attachments,
}: Question): { kind: QuestionKind; asked: Asked } | undefined {
  const objects = objectsIn(text);
  const asked: Asked = Object.assign({}, ...objects);
  const sees = attachments.some(({ kind }) => kind === 'image');
  const hears = attachments.some(({ kind }) => kind === 'audio');
  const kindOf = (): QuestionKind | undefined => {
    const schema = asked.output_schema;
    if (isRecord(schema) && 'pure_version' in schema) return 'video-prompt';
    if (isRecord(schema) && 'allowed_references' in asked) return 'image-prompt';
    if (sees && 'performance_frame_manifest' in asked) return 'performance';
    if (sees && 'core_window_ms' in asked) return 'motion';
    if (sees && isFilled(asked.frame_manifest)) return 'window';
    if (sees && isFilled(asked.detail_frame_manifest)) return 'shot';
    if (sees && objects.length === 0 && text.includes('lighting_profile')) return 'image';
    if (hears && 'audio_signal_profile' in asked) return 'music';
    if (hears && 'speech_status' in asked) return 'audio-review';
    if (hears && 'segments' in asked) return 'transcription';
    return undefined;
  };
  const kind = kindOf();
  return kind && { kind, asked };
}
