import { expect, test } from 'vitest';
import type { TtsHistoryEntry } from '../records';
import { buildPlazaAudioParams, plazaWorkOf } from './plazaAudio';

const entry: TtsHistoryEntry = {
  id: 'e',
  text: '[开心] 你好',
  voiceName: '小美',
  provider: 'seed-audio',
  seg: 'parlo-seed-audio',
  audioUrl: 'asset://a',
  createdAt: 0,
  page: 'speech',
  config: {
    refItems: [
      { kind: 'voice', speaker: 'mei', name: '小美' },
      { kind: 'voice', speaker: 'S_own', name: '我自己' },
    ],
    speechMode: 'instruct',
    instruction: '开心',
    pitchRate: 0,
    speechRate: 20,
  },
};
const voices = { voiceLabel: () => '小美', isPublicVoice: (id: string) => id === 'mei' };

test('a published speech tells how it was made, but not whose own voice it has', () => {
  expect(buildPlazaAudioParams(entry, voices)).toEqual({
    params: {
      ttsProvider: 'seed-audio',
      ttsModel: 'parlo-seed-audio',
      voices: ['mei'],
      instruction: '开心',
      speechRate: 20,
    },
    paramsSummary: '音色：小美、自有音色（不公开） · 语音指令：开心 · 语速 20',
  });
  const cosy = { subMode: 'instruct', instructText: '慢一点', rate: 1, pitch: 1.2, volume: 60 };
  expect(buildPlazaAudioParams({ ...entry, voiceName: '', config: cosy }).paramsSummary).toBe(
    '语音指令：慢一点 · 音调 1.2',
  );
  const { chain } = plazaWorkOf(entry, 'asset://a', voices);
  expect(chain.nodes[0]?.data).toMatchObject({ prompt: '你好', output: { audio: 'asset://a' } });
  expect(JSON.stringify(chain)).not.toContain('S_own');
});
