import { seedAudioDefaults } from '@/models/speech/seedAudioFormats';
import { plainScript } from '../../../script/plainScript';
import type { ReferenceItem, SeedGenerationInput } from '../records';
import type { SeedVoice } from '../seedVoices';
import type { SeedSpeechDoc, VoiceStyle } from './document';

/** "中文，四川口音"; empty for a voice that speaks as usual. */
const styleNote = ({ language, accent }: VoiceStyle) =>
  [language, accent && `${accent}口音`].filter(Boolean).join('，');

const bracketed = (note: string) => note && `（${note}）`;

/** The spoken text, without a mode's note before it. Lines of a dialogue name their voice by the references' order. */
function bodyOf({ dialog, turns, text, style1, style2 }: SeedSpeechDoc): string {
  if (!dialog) {
    const body = plainScript(text);
    return body.trim() && bracketed(styleNote(style1)) + body;
  }
  const styles = { 1: style1, 2: style2 };
  return turns
    .filter(turn => turn.text.trim())
    .map(({ slot, text: said }) => `@音频${slot}${bracketed(styleNote(styles[slot]))}：${said.trim()}`)
    .join('\n');
}

export function composeText(doc: SeedSpeechDoc): string {
  const { mode, instruction, context } = doc;
  const body = bodyOf(doc);
  if (!body) return '';
  if (mode === 'instruct' && instruction.trim()) return `[${instruction.trim()}] ${body}`;
  return mode === 'context' && context.trim() ? `【上文：${context.trim()}】 ${body}` : body;
}

const reference = (id: string, slot: number, voices: readonly SeedVoice[]): ReferenceItem => ({
  id: `${slot}-${id}`,
  kind: 'voice',
  speaker: id,
  name: voices.find(voice => voice.id === id)?.name ?? id,
});

/** The order that the page stands for. */
export function seedSpeechInput(doc: SeedSpeechDoc, voices: readonly SeedVoice[]): SeedGenerationInput {
  const { mode, dialog, turns, text, instruction, context, voiceId1, voiceId2, style1, style2 } = doc;
  const ids = dialog ? [voiceId1, voiceId2] : [voiceId1];
  return {
    page: 'speech',
    mode: 'standard',
    refItems: ids.filter(Boolean).map((id, at) => reference(id, at + 1, voices)),
    text: composeText(doc),
    format: seedAudioDefaults.format,
    sampleRate: seedAudioDefaults.sampleRate,
    pitchRate: doc.pitchRate,
    speechRate: doc.speechRate,
    loudnessRate: doc.loudnessRate,
    enableSubtitle: doc.enableSubtitle,
    historyExtra: {
      speechMode: mode,
      ...(mode === 'instruct' && { instruction: instruction.trim() }),
      ...(mode === 'context' && { context: context.trim() }),
      ...(dialog ? { dialogTurns: turns, voiceId2, style2 } : { bodyText: plainScript(text) }),
      voiceId1,
      style1,
    },
  };
}
