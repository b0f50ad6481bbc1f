import { isRecord } from '@/common/isRecord';
import { toast } from '@/kit/dialogs/toast';
import type { TtsHistoryConfig } from '../../../records';
import { scriptBodyOf } from '../../../script/plainScript';
import type { ApplyHistory } from '../../engineChoice';
import { timedSpeechOf } from '../../result/timedSpeech';
import { generateSeedSpeech } from '../generateSeedSpeech';
import type { SeedVoice } from '../seedVoices';
import { seedSpeechInput } from './compose';
import {
  type DialogueTurn,
  initialSeedSpeech,
  type SeedSpeechDoc,
  seedSpeechDocument,
  seedSpeechRun,
} from './document';

export async function generate(voices: readonly SeedVoice[]): Promise<void> {
  const doc = seedSpeechDocument.read();
  if (!doc.voiceId1 || (doc.dialog && !doc.voiceId2)) return seedSpeechRun.fail('请先选择音色');
  await generateSeedSpeech(seedSpeechRun, seedSpeechInput(doc, voices));
}

const isTurn = (turn: unknown): turn is DialogueTurn =>
  isRecord(turn) && (turn.slot === 1 || turn.slot === 2) && typeof turn.text === 'string';

/** The fields that the entry has, as far as they are of the right kind. */
function readDocument(config: TtsHistoryConfig, text: string): Partial<SeedSpeechDoc> {
  const usual = initialSeedSpeech();
  const given = Object.entries(usual).flatMap(([key, value]) => {
    const stored = config[key];
    const isSame =
      typeof stored === typeof value && Array.isArray(stored) === Array.isArray(value) && stored !== null;
    return isSame && key !== 'mode' ? [[key, stored]] : [];
  });
  const turns = config.dialogTurns?.filter(isTurn) ?? [];
  const mode = (['instruct', 'context'] as const).find(one => one === config.speechMode) ?? 'default';
  return {
    ...Object.fromEntries(given),
    mode,
    dialog: turns.length > 1,
    ...(turns.length > 1 ? { turns } : { text: scriptBodyOf({ text, config }) }),
    ...(typeof config.voiceId === 'string' && { voiceId1: config.voiceId }),
  };
}

/** Brings back what a speech was made of, and its sound. */
export function applyHistory(
  { audioUrl, config, text = '', autoGenerate }: Parameters<ApplyHistory>[0],
  voices: readonly SeedVoice[],
): boolean {
  if (autoGenerate && seedSpeechRun.read().isGenerating) {
    toast.info('当前正在生成，稍后再试');
    return false;
  }
  seedSpeechDocument.step('载入历史', () => {
    if (config) seedSpeechDocument.change(readDocument(config, text));
    else if (text) seedSpeechDocument.change({ text, dialog: false });
  });
  if (autoGenerate) void generate(voices);
  else seedSpeechRun.show(audioUrl ?? null, timedSpeechOf(audioUrl, config));
  return true;
}
