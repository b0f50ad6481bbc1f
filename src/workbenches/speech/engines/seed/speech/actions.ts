import { isRecord } from '@/common/isRecord';
import type { TtsHistoryConfig } from '../../../records';
import { scriptBodyOf } from '../../../script/plainScript';
import { storedFields } from '../../../stores/speechDocument';
import type { ApplyHistory } from '../../engineChoice';
import { bringBack } from '../../result/timedSpeech';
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

function readDocument(config: TtsHistoryConfig, text: string): Partial<SeedSpeechDoc> {
  const turns = config.dialogTurns?.filter(isTurn) ?? [];
  const mode = (['instruct', 'context'] as const).find(one => one === config.speechMode) ?? 'default';
  return {
    ...storedFields(initialSeedSpeech(), config),
    mode,
    dialog: turns.length > 1,
    ...(turns.length > 1 ? { turns } : { text: scriptBodyOf({ text, config }) }),
    ...(typeof config.voiceId === 'string' && { voiceId1: config.voiceId }),
  };
}

export function applyHistory(request: Parameters<ApplyHistory>[0], voices: readonly SeedVoice[]): boolean {
  const { config, text = '' } = request;
  const page = { document: seedSpeechDocument, run: seedSpeechRun, generate: () => generate(voices) };
  return bringBack(request, page, config ? readDocument(config, text) : text ? { text, dialog: false } : {});
}
