import { createSpeechDocument, type UndoFields } from '../../../stores/speechDocument';
import { createSpeechRun } from '../../../stores/speechRun';
import { speechOrder } from '../../keepSpeech';
import type { TimedSpeech } from '../../result/timedSpeech';

export type Slot = 1 | 2;

export interface DialogueTurn {
  slot: Slot;
  text: string;
}

/** Language and accent by their names. Without a language the voice speaks its first. */
export interface VoiceStyle {
  language?: string;
  accent?: string;
}

/** All that the user sets on the page "语音合成". */
export interface SeedSpeechDoc {
  mode: 'default' | 'instruct' | 'context';
  /** Two voices in turn. */
  dialog: boolean;
  /** The lines of the dialogue, at least two. */
  turns: readonly DialogueTurn[];
  text: string;
  instruction: string;
  context: string;
  voiceId1: string;
  voiceId2: string;
  style1: VoiceStyle;
  style2: VoiceStyle;
  /** Both voices share pitch, speed and loudness: a request sets them once. */
  pitchRate: number;
  speechRate: number;
  loudnessRate: number;
  enableSubtitle: boolean;
}

export const seedSpeechModes = [
  {
    value: 'default',
    label: '默认',
    hint: '支持在任意句子前添加细节描述增强效果（目前仅部分推荐音色和复刻音色可用）',
  },
  { value: 'instruct', label: '语音指令', hint: '控制说话的情绪、方言、语气、语速等' },
  { value: 'context', label: '引入上文', hint: '输入合成文本的上文，模型进行理解和承接' },
] as const;

const voice = { group: 'voice', label: '换音色' };

const seedSpeechFields: UndoFields<SeedSpeechDoc> = {
  mode: { group: 'mode', label: '切换模式', lock: true },
  dialog: { group: 'dialog', label: '切换单人 / 双人', lock: true },
  turns: {
    group: 'turns',
    label: '编辑对话',
    labelOf: (before, after) => (before.length === after.length ? '编辑对话' : '增删对话轮次'),
  },
  text: { group: 'text', label: '输入文字' },
  instruction: { group: 'instruction', label: '输入指令' },
  context: { group: 'context', label: '输入上文' },
  voiceId1: voice,
  voiceId2: voice,
  style1: voice,
  style2: voice,
  pitchRate: { group: 'pitch', label: '调语调' },
  speechRate: { group: 'speech', label: '调语速' },
  loudnessRate: { group: 'loudness', label: '调音量' },
};

export const initialSeedSpeech = (): SeedSpeechDoc => ({
  mode: 'default',
  dialog: false,
  turns: [
    { slot: 1, text: '' },
    { slot: 2, text: '' },
  ],
  text: '',
  instruction: '',
  context: '',
  voiceId1: 'zh_female_meilinvyou_uranus_bigtts',
  voiceId2: '',
  style1: {},
  style2: {},
  pitchRate: 0,
  speechRate: 0,
  loudnessRate: 0,
  enableSubtitle: false,
});

export const seedSpeechDocument = createSpeechDocument<SeedSpeechDoc>({
  page: 'speech',
  name: 'speech',
  initial: initialSeedSpeech,
  fields: seedSpeechFields,
  alsoKept: ['enableSubtitle'],
});

export const seedSpeechRun = createSpeechRun<TimedSpeech>('seed-speech', speechOrder);

const other: Record<Slot, Slot> = { 1: 2, 2: 1 };

/** The voices go on in turn. */
export function addTurns(turns: readonly DialogueTurn[]): DialogueTurn[] {
  const next = other[turns.at(-1)?.slot ?? 2];
  return [...turns, { slot: next, text: '' }, { slot: other[next], text: '' }];
}

export const removeTurn = (turns: readonly DialogueTurn[], at: number): readonly DialogueTurn[] =>
  turns.length > 2 ? turns.filter((_, index) => index !== at) : turns;
